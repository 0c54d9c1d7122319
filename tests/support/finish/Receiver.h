// The other PC to which records are sent, on the loopback address.
#pragma once

#include "support/chips/Devices.h"

#include <QTcpServer>
#include <QTcpSocket>

class TTestReceiver {
public:
    static constexpr char Host[] = "127.0.0.1";

    TTestReceiver() {
        QObject::connect(&server_, &QTcpServer::newConnection, [this] {
            while (QTcpSocket* const peer = server_.nextPendingConnection()) {
                ++Connections;
                QObject::connect(peer, &QTcpSocket::readyRead,
                                 [this, peer] { Bytes += peer->readAll(); });
            }
        });
        Listen();
    }

    void Listen() { // again on the same port
        server_.listen(QHostAddress::LocalHost, Port);
        Port = server_.serverPort();
    }
    void HangUp() {
        for (QTcpSocket* peer : server_.findChildren<QTcpSocket*>()) peer->abort();
    }
    void Vanish() {
        server_.close();
        HangUp();
    }

    quint16 Port = 0;
    QByteArray Bytes;
    int Connections = 0;

private:
    QTcpServer server_;
};
