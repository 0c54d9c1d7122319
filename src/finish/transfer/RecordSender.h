// Writes records to another PC over TCP without ever making its caller wait.
//
//     sender.SetReceiver("ZIEL-PC", 10000);
//     sender.Send(record.ToBytes(), [this, idNr](bool ok) { SetSent(idNr, ok); });
//
// Records go out in the order in which they were given. It connects when there is something to
// send, also after the receiver has closed the connection, and stays connected. When that fails,
// all records that wait have failed; it never sends one again by itself.
//
// Receivers don't answer, so "ok" means that the system has taken the bytes on a connection that
// was open as far as this PC knew.
#pragma once

#include "framework/controls/forms/Event.h"

#include <QTimer>

#include <deque>

class QTcpSocket;

class TRecordSender : public QObject {
public:
    // Called once for each record, in their order, and never from within Send. Not at all when the
    // sender ends before.
    using TDone = std::function<void(bool ok)>;

    TRecordSender();
    ~TRecordSender() override;

    void SetReceiver(const QString& host, int port); // another one than before disconnects
    const QString& Host() const { return host_; }

    void Send(const QByteArray& record, TDone done = {});
    // Whether the receiver can be reached: a new connection, which is closed again.
    void Test(TDone done);
    void Disconnect(); // what waits has failed when it returns

    bool IsConnected() const;
    int WaitingCount() const { return static_cast<int>(waiting_.size()); }

    TEvent<> OnConnected;

private:
    struct TWaiting {
        QByteArray Record; // empty for a test
        TDone Done;
    };

    void Step();
    void Open();
    void Connected();
    void Succeed();
    void DropSocket();

    QString host_;
    int port_ = 0;
    QTcpSocket* socket_ = nullptr; // a new one for each connection
    std::deque<TWaiting> waiting_;
    QTimer timeout_; // runs while it connects or writes, for the first that waits
};
