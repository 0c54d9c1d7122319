// The Enter key. Keyboards have two of them, and Qt calls one of them Return.
#pragma once

#include <QKeyEvent>

#include <functional>

inline bool IsEnter(const QKeyEvent& e) {
    return e.key() == Qt::Key_Return || e.key() == Qt::Key_Enter;
}

// Makes the Enter key in an edit or a grid view run this action and nothing else. If the key is
// held down, the action runs only once. Otherwise it would run through a row of edits and save the
// same entry again and again.
template <class Control>
void OnEnterKey(Control* control, std::function<void()> action) {
    control->OnKeyDown = [action = std::move(action)](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e);
        if (handled && !e->isAutoRepeat()) action();
    };
}
