#pragma once

#include <QTcpServer>

inline int FreePort() {
    QTcpServer server;
    server.listen(QHostAddress::Any);
    return server.serverPort();
}
