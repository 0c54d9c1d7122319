// Controls that can refuse to lose the focus.
//
// Qt reports a lost focus only afterwards. So an event filter asks the focused control before a
// click, Tab, Enter or a shortcut takes effect, and discards the event if the control refuses.
// Buttons that don't take the focus work even if the typed text is invalid.
#pragma once

class QWidget;

class ILeaveCheck {
public:
    // Accepts the typed text as the new value, or shows an error and returns false.
    virtual bool AcceptInput() = 0;

protected:
    ILeaveCheck();
    ~ILeaveCheck() = default;
};

QWidget* PreviousFocusWidget();
