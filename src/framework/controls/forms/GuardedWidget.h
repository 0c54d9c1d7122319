// The base class of all controls and forms: a Qt widget whose event handlers are guarded (Guard.h).
//
// Override the handlers that begin with a capital letter, such as MousePressEvent. Qt's own are
// final. If a handler throws, the event counts as handled.
//
// These classes have no meta object of their own, so findChild() can't find them by type. Call
// FindPart().
#pragma once

#include "framework/controls/forms/Guard.h"
#include "framework/controls/forms/Messages.h"

#include <QtWidgets>

template <class QtBase>
class TGuarded : public QtBase {
public:
    using QtBase::QtBase;

protected:
    virtual void HandleMessage(TZNMessage& message) {} // gets messages from other windows

#define QV_GUARDED(Handler, qtHandler, Event)                                                      \
protected:                                                                                         \
    virtual void Handler(Event* e) {                                                               \
        QtBase::qtHandler(e);                                                                      \
    }                                                                                              \
                                                                                                   \
private:                                                                                           \
    void qtHandler(Event* e) final {                                                               \
        Guarded([&] { Handler(e); });                                                              \
    }

    QV_GUARDED(MousePressEvent, mousePressEvent, QMouseEvent)
    QV_GUARDED(MouseReleaseEvent, mouseReleaseEvent, QMouseEvent)
    QV_GUARDED(MouseDoubleClickEvent, mouseDoubleClickEvent, QMouseEvent)
    QV_GUARDED(MouseMoveEvent, mouseMoveEvent, QMouseEvent)
    QV_GUARDED(WheelEvent, wheelEvent, QWheelEvent)
    QV_GUARDED(EnterEvent, enterEvent, QEnterEvent)
    QV_GUARDED(LeaveEvent, leaveEvent, QEvent)
    QV_GUARDED(KeyPressEvent, keyPressEvent, QKeyEvent)
    QV_GUARDED(KeyReleaseEvent, keyReleaseEvent, QKeyEvent)
    QV_GUARDED(FocusInEvent, focusInEvent, QFocusEvent)
    QV_GUARDED(FocusOutEvent, focusOutEvent, QFocusEvent)
    QV_GUARDED(PaintEvent, paintEvent, QPaintEvent)
    QV_GUARDED(MoveEvent, moveEvent, QMoveEvent)
    QV_GUARDED(ResizeEvent, resizeEvent, QResizeEvent)
    QV_GUARDED(ShowEvent, showEvent, QShowEvent)
    QV_GUARDED(HideEvent, hideEvent, QHideEvent)
    QV_GUARDED(CloseEvent, closeEvent, QCloseEvent)
    QV_GUARDED(ChangeEvent, changeEvent, QEvent)
    QV_GUARDED(ContextMenuEvent, contextMenuEvent, QContextMenuEvent)
    QV_GUARDED(DragEnterEvent, dragEnterEvent, QDragEnterEvent)
    QV_GUARDED(DragMoveEvent, dragMoveEvent, QDragMoveEvent)
    QV_GUARDED(DragLeaveEvent, dragLeaveEvent, QDragLeaveEvent)
    QV_GUARDED(DropEvent, dropEvent, QDropEvent)
    QV_GUARDED(TimerEvent, timerEvent, QTimerEvent)
#undef QV_GUARDED

protected:
    // Gets each event before its handler, such as MousePressEvent(). Returns true if handled.
    virtual bool Event(QEvent* e) {
        return QtBase::event(e);
    }
    // Gets the events of objects that this widget watches. Returns true to keep an event from them.
    virtual bool EventFilter(QObject* watched, QEvent* e) {
        return QtBase::eventFilter(watched, e);
    }

private:
    bool event(QEvent* e) final {
        bool handled = true;
        Guarded([&] { handled = Event(e); });
        return handled;
    }
    bool eventFilter(QObject* watched, QEvent* e) final {
        bool handled = true;
        Guarded([&] { handled = EventFilter(watched, e); });
        return handled;
    }
    void customEvent(QEvent* e) final {
        if (auto* message = dynamic_cast<TZNMessage*>(e)) {
            Guarded([&] { HandleMessage(*message); });
        } else {
            QtBase::customEvent(e);
        }
    }
};

// Scroll areas. ViewportEvent() gets the events of the part that scrolls.
template <class QtBase>
class TGuardedArea : public TGuarded<QtBase> {
public:
    using TGuarded<QtBase>::TGuarded;

protected:
    virtual bool ViewportEvent(QEvent* e) { return QtBase::viewportEvent(e); }

private:
    bool viewportEvent(QEvent* e) final {
        bool handled = true;
        Guarded([&] { handled = ViewportEvent(e); });
        return handled;
    }
};

// Gives a control the name by which settings, tests and other windows find it:
//     btn_OK = Named("btn_OK", new TZNButton(BottomPanel));
template <class Control>
Control* Named(const char* name, Control* control) {
    control->setObjectName(QLatin1String(name));
    return control;
}

template <class Part = QWidget>
Part* FindPart(const QObject* form, const QString& name) {
    if (!form) return nullptr;
    for (QObject* child : form->findChildren<QObject*>(name)) {
        if (auto* part = dynamic_cast<Part*>(child)) return part;
    }
    return nullptr;
}
