// A TCP port that nobody listens at just now.
#pragma once

#include <QTcpServer>

inline int FreePort() {
    QTcpServer server;
    server.listen(QHostAddress::Any);
    return server.serverPort();
}
