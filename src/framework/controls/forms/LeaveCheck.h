// Controls that may refuse to be left.
//
// Qt tells of a lost focus only afterwards. So one filter of the application asks the control that
// has the focus before a click, Tab, Enter or a shortcut has its effect. What would take the focus
// away doesn't happen when the control refuses. Buttons that don't take the focus work in any case,
// but what was typed has been taken over or marked before.
#pragma once

class QWidget;

class ILeaveCheck {
public:
    // Takes over what was typed. False when it is wrong; the control has told so.
    virtual bool AcceptInput() = 0;

protected:
    ILeaveCheck();
    ~ILeaveCheck() = default;
};

// Who had the focus before the control that has it now.
QWidget* PreviousFocusWidget();
