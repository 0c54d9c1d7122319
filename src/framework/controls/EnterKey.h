// The Enter key, of which a keyboard has two.
#pragma once

#include <QKeyEvent>

#include <functional>

inline bool IsEnter(const QKeyEvent& e) {
    return e.key() == Qt::Key_Return || e.key() == Qt::Key_Enter;
}

// Makes Enter in an edit or a grid view do this and nothing else. A key that is held does it once:
// it would run through a row of edits and save the same entry again and again.
template <class Control>
void OnEnterKey(Control* control, std::function<void()> action) {
    control->OnKeyDown = [action = std::move(action)](QKeyEvent* e, bool& handled) {
        handled = IsEnter(*e);
        if (handled && !e->isAutoRepeat()) action();
    };
}
