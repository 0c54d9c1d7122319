// Detects whether another PC has changed the zero time, day or chip options since the window showed
// its times. After such a change, the same text means another time.
//
//     shown_.MarkAsShown();                                  // the window has shown its times
//     shown_.AbortIfOutdated(this, [this] { RefreshData(); });  // before it stores one
//
// TZNGridView::BeginEditOrAbort() checks whether the record itself has changed.
#pragma once

#include <functional>

class QWidget;

class TShownTimeSettings {
public:
    void MarkAsShown();
    // Returns whether the settings are still the same, or no competition is open.
    bool IsCurrent() const;
    // If the settings have changed since MarkAsShown(), calls `refresh`, asks the user to repeat
    // his input, and throws EAbort.
    void AbortIfOutdated(QWidget* window, const std::function<void()>& refresh);

private:
    int mark_ = 0;
};
