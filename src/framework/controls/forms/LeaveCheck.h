// Controls that can refuse to lose the focus.
//
// Qt reports a lost focus only afterwards. So an event filter of the application asks the focused
// control before a click, Tab, Enter or a shortcut takes effect. If the control refuses, the event
// is discarded. Buttons that don't take the focus always work, but the typed text is accepted or
// marked as wrong before.
#pragma once

class QWidget;

class ILeaveCheck {
public:
    // Accepts the typed text as the new value. If the text is wrong, shows the error and returns
    // false.
    virtual bool AcceptInput() = 0;

protected:
    ILeaveCheck();
    ~ILeaveCheck() = default;
};

// Returns the control that had the focus before the current one.
QWidget* PreviousFocusWidget();
