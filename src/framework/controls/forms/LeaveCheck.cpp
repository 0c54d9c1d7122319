#include "framework/controls/forms/LeaveCheck.h"

#include "framework/controls/forms/Guard.h"

#include <QtWidgets>

namespace {

// Returns the control to which a click on `clicked` would move the focus.
const QWidget* FindNewFocusTarget(const QWidget* clicked) {
    for (const QWidget* control = clicked; control; control = control->parentWidget()) {
        if (control->hasFocus()) return nullptr;
        if (control->isEnabled() && (control->focusPolicy() & Qt::ClickFocus)) return control;
        if (control->isWindow()) break;
    }
    return nullptr;
}

class TLeaveFilter : public QObject {
public:
    static TLeaveFilter* Instance() {
        static QPointer<TLeaveFilter> filter;
        if (!filter) filter = new TLeaveFilter(qApp);
        return filter;
    }

    QPointer<QWidget> PreviousFocus;

private:
    explicit TLeaveFilter(QObject* parent) : QObject(parent) {}

    bool eventFilter(QObject* receiver, QEvent* e) final {
        bool refused = true; // stays true after an error in the control's handlers
        Guarded([&] { refused = IsRefused(receiver, e); });
        return refused;
    }

    bool IsRefused(QObject* receiver, QEvent* e) {
        switch (e->type()) {
        case QEvent::FocusOut:
            if (auto* control = qobject_cast<QWidget*>(receiver)) PreviousFocus = control;
            return false;
        case QEvent::MouseButtonPress:
            return refusedPress_ = IsClickRejected(receiver, *static_cast<QMouseEvent*>(e));
        case QEvent::MouseButtonDblClick: // comes after the press event of the second click
            return refusedPress_;
        case QEvent::KeyPress:
            return receiver == QApplication::focusWidget() &&
                   IsLeavingKey(static_cast<QKeyEvent*>(e)->key()) && IsInputRejected(receiver);
        case QEvent::Shortcut: {
            const QKeySequence key = static_cast<QShortcutEvent*>(e)->key();
            return key != QKeySequence(Qt::Key_Escape) && key != QKeySequence(Qt::Key_F1) &&
                   IsInputRejected(receiver);
        }
        default:
            return false;
        }
    }

    // Asks the focused control to accept its input. Returns true if the control refuses, or if the
    // event's receiver has been deleted meanwhile. With `evenIfWrong`, ignores a refusal.
    static bool IsInputRejected(const QObject* receiver, bool evenIfWrong = false) {
        auto* control = dynamic_cast<ILeaveCheck*>(QApplication::focusWidget());
        if (!control) return false;
        const QPointer<const QObject> remainingReceiver = receiver;
        const bool mayLeave = control->AcceptInput();
        return !remainingReceiver || !(mayLeave || evenIfWrong);
    }

    // Returns whether a key leaves the edit or may be a command of the form. Help (F1) and Esc
    // don't count, because they must work even if the input is invalid.
    static bool IsLeavingKey(int key) {
        return key == Qt::Key_Tab || key == Qt::Key_Backtab || key == Qt::Key_Return ||
               key == Qt::Key_Enter || (key >= Qt::Key_F2 && key <= Qt::Key_F12);
    }

    // Checks a click when the window gets it, since Qt moves the focus before the control gets it.
    static bool IsClickRejected(const QObject* receiver, const QMouseEvent& e) {
        const QWidget* focused = QApplication::focusWidget();
        if (!focused || QApplication::activePopupWidget()) return false;
        const QWidget* form = focused->window();
        if (receiver != form->windowHandle()) return false;
        const QWidget* clicked = form->childAt(e.position().toPoint());
        if (!clicked || clicked == focused || focused->isAncestorOf(clicked)) return false;
        const bool takesFocus = FindNewFocusTarget(clicked) != nullptr;
        if (!takesFocus && !qobject_cast<const QAbstractButton*>(clicked)) return false;
        return IsInputRejected(receiver, !takesFocus);
    }

    bool refusedPress_ = false;
};

} // namespace

ILeaveCheck::ILeaveCheck() {
    // Installing the filter again makes Qt run it before other filters, such as that of Forms.cpp.
    qApp->installEventFilter(TLeaveFilter::Instance());
}

QWidget* PreviousFocusWidget() {
    return TLeaveFilter::Instance()->PreviousFocus;
}
