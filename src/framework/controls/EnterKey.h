// The Enter key. Qt calls one of a keyboard's two Enter keys Return.
#pragma once

#include <QKeyEvent>

#include <functional>

inline bool IsEnter(const QKeyEvent& e) {
    return e.key() == Qt::Key_Return || e.key() == Qt::Key_Enter;
}

// Makes the Enter key in an edit or a grid view run only this action. A key that is held down runs
// the action only once.
template <class Control>
void OnEnterKey(Control* control, std::function<void()> action) {
    control->OnKeyDown = [action = std::move(action)](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e);
        if (handled && !e->isAutoRepeat()) action();
    };
}
