// Writes records to another PC over TCP without ever making its caller wait.
//
//     sender.SetReceiver("ZIEL-PC", 10000);
//     sender.Send(record.ToBytes(), [this, idNr](TRecordSender::TState state) { … });
//
// Records go out in the order in which they were given. It connects when there is something to
// send, and stays connected.
//
// Receivers don't answer: that the system has taken the bytes doesn't say that anybody got them. So
// each record is kept until its connection has held for two minutes. When that breaks before, the
// record goes again, before all newer ones and in the old order, since later ones may take back
// what earlier ones say. Some receivers hang up after each record: where it was the receiver who
// did, a record goes only once more.
#pragma once

#include "framework/controls/forms/Event.h"

#include <QTimer>

#include <chrono>
#include <deque>

class QTcpSocket;

class TRecordSender : public QObject {
public:
    enum TState {
        Written, // may still be lost, and then comes again or is followed by Failed
        Arrived, // as far as anybody can know
        Failed   // nobody can be reached
    };
    // Never called from within Send, nor when the sender has ended. Arrived is the last news, and
    // so is Failed unless it keeps trying.
    using TStateHandler = std::function<void(TState state)>;

    TRecordSender();
    ~TRecordSender() override;

    // For callers that don't keep the records themselves: they wait here, and it tries again every
    // two seconds.
    bool KeepsTrying = false;
    // Shorter in tests.
    static inline std::chrono::milliseconds HoldTime = std::chrono::minutes(2);
    static inline std::chrono::seconds DeadTime{25}; // until a silent connection counts as broken

    void SetReceiver(const QString& host, int port); // another one than before disconnects
    const QString& Host() const { return host_; }

    void Send(const QByteArray& record, TStateHandler report = {});
    // Whether the receiver can be reached, by a connection of its own.
    void TestConnection(std::function<void(bool ok)> done);
    // All that isn't known to have arrived has failed when it returns. Nothing connects again
    // before the next Send or Test.
    void Disconnect();
    void ClearStateHandlers(); // of what has been given to it; the records go out nevertheless

    bool IsConnected() const;
    int WaitingCount() const { return static_cast<int>(waiting_.size()); }

    TEvent<> OnConnected;
    TEvent<> OnBroken; // nobody answers any more, or the receiver has ended

private:
    using TClock = std::chrono::steady_clock;
    struct TEntry {
        QByteArray Record;
        TStateHandler OnState;
        TClock::time_point WrittenAt{};
        int HangUps = 0; // of the receiver, after it was written
        bool IsFailed = false;
    };

    QTcpSocket* ConnectNewSocket(std::function<void(bool ok)> opened);
    void ScheduleSending() { sendTimer_.start(0); }
    void ContinueSending();
    void ConnectToReceiver();
    void WriteNextRecord();
    void HandleRecordWritten();
    void HandleBrokenConnection();
    void RequeueWrittenRecords(bool isHangUp);
    void FailWaitingRecords(bool triesAgain);
    void ReportArrivedRecords();
    void CloseConnection();
    static void ReportState(const TEntry& entry, TState state);

    QString host_;
    int port_ = 0;
    QTcpSocket* socket_ = nullptr; // a new one for each connection
    std::deque<TEntry> waiting_;   // the first one may be on its way into the socket
    std::deque<TEntry> written_;
    QTimer sendTimer_;
    QTimer writeTimeout_;     // runs while the first of those that wait is written
    QTimer arrivalTimer_;     // until the oldest written one has arrived
    bool hasWritten_ = false; // on this connection
    // The receiver has hung up. It gets one record at a time, and a moment to do so again.
    bool doesReceiverHangUp_ = false;
    TClock::time_point quietUntil_{};
};
