#include "platform/system/AwakeScope.h"

#include <QDBusConnection>
#include <QDBusMessage>

// The desktop keeps the request until its connection ends, so the request has one of its own.
void TAwakeScope::SetStaysAwake(bool awake) {
    const QString connection = "Awake", service = "org.freedesktop.ScreenSaver";
    if (!awake) return QDBusConnection::disconnectFromBus(connection);
    QDBusMessage request =
        QDBusMessage::createMethodCall(service, "/org/freedesktop/ScreenSaver", service, "Inhibit");
    request.setArguments({"Quarvelle", "Race day"});
    QDBusConnection::connectToBus(QDBusConnection::SessionBus, connection).send(request);
}
