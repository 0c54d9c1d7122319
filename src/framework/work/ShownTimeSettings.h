// Stores with which settings a window shows times and reads typed ones: zero time, day and chip
// options. If another PC changes these settings while the window is open, the same text means
// another time.
//
//     shown_.MarkAsShown();                                  // the window has shown its times
//     shown_.AbortIfOutdated(this, [this] { RefreshData(); });  // before it stores one
//
// TZNGridView::BeginEdit() checks whether the record itself has changed.
#pragma once

#include <functional>

class QWidget;

class TShownTimeSettings {
public:
    void MarkAsShown();
    // Reads the settings again. Returns whether they are still the same, or no competition is open.
    bool IsCurrent() const;
    // If the settings have changed, calls `refresh` to show the times again, asks the user to
    // repeat his input, and throws EAbort. The typed text may stay in its edit.
    void AbortIfOutdated(QWidget* window, const std::function<void()>& refresh);

private:
    int mark_ = 0;
};
