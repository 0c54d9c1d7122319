// Writes records to another PC over TCP without making the caller wait.
//
//     sender.SetReceiver("ZIEL-PC", 10000);
//     sender.Send(record.ToBytes(), [this, idNr](TRecordSender::TState state) { … });
//
// Sends records in the order of the calls. Connects when there is something to send, and stays
// connected.
//
// Receivers don't answer, and bytes that the system has accepted may still be lost. So each record
// is kept for two minutes after it was written. If the connection breaks in that time, the record
// is sent again, before all newer records. But some receivers close the connection after each
// record. So if the receiver has closed it, the record is sent again only once.
#pragma once

#include "framework/controls/forms/Event.h"

#include <QTimer>

#include <chrono>
#include <deque>

class QTcpSocket;

class TRecordSender : public QObject {
public:
    enum TState {
        Written, // may still be lost; then Written or Failed follows
        Arrived, // as far as this can be known
        Failed   // the receiver can't be reached
    };
    // Called when the state of a record changes, but never from within Send(), nor after the
    // sender's destruction. The last call reports Arrived or, unless KeepsTrying is set, Failed.
    using TStateHandler = std::function<void(TState state)>;

    TRecordSender();
    ~TRecordSender() override;

    // Set this if the caller doesn't keep the records. If the receiver can't be reached, the sender
    // then keeps them and retries every two seconds.
    bool KeepsTrying = false;
    // Tests set shorter times.
    static inline std::chrono::milliseconds HoldTime = std::chrono::minutes(2);
    static inline std::chrono::seconds DeadTime{25}; // until a silent connection counts as broken

    void SetReceiver(const QString& host, int port); // disconnects if the receiver changes
    const QString& Host() const { return host_; }

    void Send(const QByteArray& record, TStateHandler report = {});
    // Uses a connection of its own.
    void TestAndResumeSending(std::function<void(bool ok)> done);
    // Reports Failed for all records that may not have arrived. Only the next Send() or
    // TestAndResumeSending() connects again.
    void Disconnect();
    void ClearStateHandlers(); // the records are still sent

    bool IsConnected() const;
    int WaitingCount() const { return static_cast<int>(waiting_.size()); }

    TEvent<> OnConnected;
    TEvent<> OnBroken; // the receiver doesn't answer any more, or has closed

private:
    using TClock = std::chrono::steady_clock;
    struct TEntry {
        QByteArray Record;
        TStateHandler OnState;
        TClock::time_point WrittenAt{};
        int HangUps = 0; // how often the receiver hung up after this record
        bool IsFailed = false;
    };

    QTcpSocket* ConnectNewSocket(std::function<void(bool ok)> opened);
    void ScheduleSending() { sendTimer_.start(0); }
    void ContinueSending();
    void ConnectToReceiver();
    void WriteNextRecord();
    void HandleRecordWritten();
    void HandleBrokenConnection();
    void RequeueOrReportWrittenRecords(bool isHangUp);
    void CloseAndFailWaiting(bool triesAgain);
    void ReportArrivedRecords();
    void CloseConnection();
    static void ReportState(const TEntry& entry, TState state);

    QString host_;
    int port_ = 0;
    QTcpSocket* socket_ = nullptr; // a new one for each connection
    std::deque<TEntry> waiting_;   // the first one may be being written
    std::deque<TEntry> written_;
    QTimer sendTimer_;
    QTimer writeTimeout_;     // runs while the first waiting record is written
    QTimer arrivalTimer_;     // until the oldest written record counts as arrived
    bool hasWritten_ = false; // on this connection
    // True if the receiver has hung up. The sender then pauses before the next record, since the
    // receiver may hang up again.
    bool doesReceiverHangUp_ = false;
    TClock::time_point quietUntil_{};
};
