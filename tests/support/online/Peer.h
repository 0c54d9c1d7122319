// A device or another PC that writes to a port of this PC.
#pragma once

#include "chips/punches/OnlineStempelRec.h"

#include <QTcpSocket>
#include <gtest/gtest.h>

class TTestPeer {
public:
    explicit TTestPeer(int port) {
        Socket.connectToHost(QHostAddress::LocalHost, static_cast<quint16>(port));
        EXPECT_TRUE(Socket.waitForConnected());
        Socket.setSocketOption(QAbstractSocket::LowDelayOption, 1);
    }

    // Writes all bytes without processing events.
    void Write(const QByteArray& bytes) {
        Socket.write(bytes);
        while (Socket.bytesToWrite() > 0 && Socket.waitForBytesWritten()) {
        }
    }
    void WriteEnciphered(const TOnlineStempelRec& punch) {
        QByteArray bytes = punch.ToBytes();
        EncryptOnlineStempel(bytes);
        Write(bytes);
    }
    bool IsConnected() const { return Socket.state() == QAbstractSocket::ConnectedState; }

    QTcpSocket Socket;
};
