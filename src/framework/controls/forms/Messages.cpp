#include "framework/controls/forms/Messages.h"

#include <QCoreApplication>

QEvent::Type TZNMessage::EventType() {
    static const auto type = static_cast<QEvent::Type>(QEvent::registerEventType());
    return type;
}

void SendMsg(QObject* receiver, TZNMessage& message) {
    if (receiver) QCoreApplication::sendEvent(receiver, &message);
}

void PostMsg(QObject* receiver, std::unique_ptr<TZNMessage> message) {
    if (receiver) QCoreApplication::postEvent(receiver, message.release());
}
