// Simulates the PC that receives records, on the loopback address.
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
                if (HangsUpAfter == 0) {
                    peer->abort();
                    continue;
                }
                QObject::connect(peer, &QTcpSocket::readyRead, [this, peer] {
                    Bytes += HangsUpAfter > 0 ? peer->read(HangsUpAfter) : peer->readAll();
                    if (HangsUpAfter > 0) peer->abort();
                });
            }
        });
        Listen();
    }

    void Listen() { // the second time on the same port
        server_.listen(QHostAddress::LocalHost, Port);
        Port = server_.serverPort();
    }
    void HangUp() {
        for (QTcpSocket* peer : Peers()) peer->abort();
    }
    QList<QTcpSocket*> Peers() const { return server_.findChildren<QTcpSocket*>(); }
    void Vanish() {
        server_.close();
        HangUp();
    }

    quint16 Port = 0;
    QByteArray Bytes;
    int Connections = 0;
    int HangsUpAfter = -1; // bytes; some receivers hang up after each record

private:
    QTcpServer server_;
};
