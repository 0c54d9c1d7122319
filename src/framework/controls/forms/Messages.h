// Messages between windows: small typed events that carry their number and data.
//
// The framework's own stand here. A window with further ones declares them beside itself:
//     struct TCardReadMsg : TZNMessageOf<0x462> { … };
// A control or form receives them in HandleMessage.
#pragma once

#include <QEvent>
#include <QPointer>
#include <QWidget>

class TZNMessage : public QEvent {
public:
    explicit TZNMessage(int number) : QEvent(EventType()), Number(number) {}

    const int Number;

    // The message as one of its kind, else null.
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

// Delivers at once; the receiver's answers are in the message afterwards. No receiver is no error.
void SendMsg(QObject* receiver, TZNMessage& message);
inline void SendMsg(QObject* receiver, TZNMessage&& message) {
    SendMsg(receiver, message);
}

// Delivers when the handlers that run now have returned or process events; never to a receiver that
// is gone by then.
void PostMsg(QObject* receiver, std::unique_ptr<TZNMessage> message);
template <class Message, class... Args>
void PostMsg(QObject* receiver, Args&&... args) {
    PostMsg(receiver, std::make_unique<Message>(std::forward<Args>(args)...));
}

// An edit gets its selection back after a refused value: AllgemeinForms.h.
struct TRestoreSelectionMsg : TZNMessageOf<0x403> {
    TRestoreSelectionMsg(QWidget* edit, int start, int length)
        : Edit(edit), Start(start), Length(length) {}
    QPointer<QWidget> Edit;
    int Start;
    int Length;
};

// The focused value of the grid becomes the filter of its column.
struct TColumnFilterMsg : TZNMessageOf<0x404> {};

// A new work window can be seen now. Sent, not posted.
struct TAfterVisibleMsg : TZNMessageOf<0x408> {};

// Open sub-menus are to close: those of the receiver or, from the main window on, of all windows.
struct TCloseSubMenusMsg : TZNMessageOf<0x410> {
    explicit TCloseSubMenusMsg(bool allWindows = false) : AllWindows(allWindows) {}
    bool AllWindows;
};

// The dialog has got the icon of the button that opened it and keeps it.
struct TIconLockedMsg : TZNMessageOf<0x417> {};
