// Messages between windows: typed events with a number and data.
//
// This file contains the framework's messages. Each window declares its own messages in its header:
//     struct TCardReadMsg : TZNMessageOf<0x462> { … };
// Controls and forms get them in HandleMessage().
#pragma once

#include <QEvent>
#include <QPointer>
#include <QWidget>

class TZNMessage : public QEvent {
public:
    explicit TZNMessage(int number) : QEvent(EventType()), Number(number) {}

    const int Number;

    template <class Message>
    Message* As() {
        return dynamic_cast<Message*>(this);
    }
    static QEvent::Type EventType();
};

template <int TheNumber>
class TZNMessageOf : public TZNMessage {
public:
    TZNMessageOf() : TZNMessage(TheNumber) {}
};

// Delivers a message immediately. Receivers can store answers in it. Does nothing if `receiver` is
// null.
void SendMsg(QObject* receiver, TZNMessage& message);
inline void SendMsg(QObject* receiver, TZNMessage&& message) {
    SendMsg(receiver, message);
}

// Delivers a message later, from the event loop, unless the receiver is deleted before.
void PostMsg(QObject* receiver, std::unique_ptr<TZNMessage> message);
template <class Message, class... Args>
void PostMsg(QObject* receiver, Args&&... args) {
    PostMsg(receiver, std::make_unique<Message>(std::forward<Args>(args)...));
}

// Restores the selection of an edit after a grid has refused its value (AllgemeinForms.h).
struct TRestoreSelectionMsg : TZNMessageOf<0x403> {
    TRestoreSelectionMsg(QWidget* edit, int start, int length)
        : Edit(edit), Start(start), Length(length) {}
    QPointer<QWidget> Edit;
    int Start;
    int Length;
};

// Makes a work window filter the grid's focused column by its focused value.
struct TColumnFilterMsg : TZNMessageOf<0x404> {};

// A new work window has become visible. Sent, not posted.
struct TAfterVisibleMsg : TZNMessageOf<0x408> {};

// Closes the receiver's open sub-menus. The main window also closes those of the active window or,
// if `ofInactiveWindows` is true, those of all windows that aren't active.
struct TCloseSubMenusMsg : TZNMessageOf<0x410> {
    explicit TCloseSubMenusMsg(bool ofInactiveWindows = false)
        : OfInactiveWindows(ofInactiveWindows) {}
    bool OfInactiveWindows;
};

// Tells a dialog to keep its icon, which comes from the button that opened the dialog.
struct TIconLockedMsg : TZNMessageOf<0x417> {};
