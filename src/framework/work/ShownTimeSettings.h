// The settings by which a window shows times and people type them: zero time, day and chip options.
// Another PC may change them while the window is open, and the same text is another time then.
//
//     shown_.MarkAsShown();                                  // the window has shown its times
//     shown_.AbortIfOutdated(this, [this] { RefreshData(); });  // before it stores one
//
// What holds for the record itself the grid knows: see TZNGridView::BeginEdit.
#pragma once

#include <functional>

class QWidget;

class TShownTimeSettings {
public:
    void MarkAsShown();
    // Also true while no competition is open. It reads the settings anew.
    bool IsCurrent() const;
    // When they are others now, refresh shows the times anew, people are told and asked for their
    // input again, and it aborts. What they have typed may stay in its edit.
    void AbortIfOutdated(QWidget* window, const std::function<void()>& refresh);

private:
    int mark_ = 0;
};
