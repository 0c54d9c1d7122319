#include "finish/transfer/RecordSender.h"

#include "framework/controls/forms/Guard.h"
#include "platform/network/Connections.h"

#include <QNetworkProxy>
#include <QTcpSocket>

using namespace std::chrono_literals;

static constexpr auto LookupTime = 5s; // to look up the receiver's name
static constexpr auto ConnectTime = 1500ms;
static constexpr auto WriteTime = 5s;
static constexpr auto RetryTime = 2s;
static constexpr auto HangUpTime = 250ms; // for a receiver to hang up after a record

TRecordSender::TRecordSender() {
    for (QTimer* timer : {&sendTimer_, &writeTimeout_, &arrivalTimer_}) timer->setSingleShot(true);
    Connect(&sendTimer_, &QTimer::timeout, this, [this] { ContinueSending(); });
    Connect(&writeTimeout_, &QTimer::timeout, this, [this] { HandleBrokenConnection(); });
    Connect(&arrivalTimer_, &QTimer::timeout, this, [this] { ReportArrivedRecords(); });
}

TRecordSender::~TRecordSender() {
    CloseConnection();
}

void TRecordSender::SetReceiver(const QString& host, int port) {
    if (host == host_ && port == port_) return;
    Disconnect();
    host_ = host;
    port_ = port;
    if (!waiting_.empty()) ScheduleSending();
}

bool TRecordSender::IsConnected() const {
    return socket_ && socket_->state() == QAbstractSocket::ConnectedState;
}

void TRecordSender::ReportState(const TEntry& entry, TState state) {
    if (const TStateHandler report = entry.OnState) Guarded([&] { report(state); });
}

void TRecordSender::Send(const QByteArray& record, TStateHandler report) {
    waiting_.push_back({record, std::move(report)});
    if (!sendTimer_.isActive()) ScheduleSending();
}

void TRecordSender::ClearStateHandlers() {
    for (auto* entries : {&waiting_, &written_}) {
        for (TEntry& entry : *entries) entry.OnState = {};
    }
}

// --- Connecting ---

// Calls `opened` exactly once, and only after this function has returned. Qt guarantees neither.
QTcpSocket* TRecordSender::ConnectNewSocket(std::function<void(bool ok)> opened) {
    auto* const socket = new QTcpSocket(this);
    auto* const timeout = new QTimer(socket);
    timeout->setSingleShot(true);
    socket->setProxy(QNetworkProxy::NoProxy);
    const auto end = [this, socket, timeout, opened = std::move(opened)](bool ok) {
        const auto tell = opened; // copied, since disconnecting destroys this lambda
        socket->disconnect(this);
        timeout->disconnect(this);
        timeout->stop();
        tell(ok);
    };
    Connect(timeout, &QTimer::timeout, this, [end] { end(false); });
    Connect(socket, &QTcpSocket::hostFound, this, [timeout] { timeout->start(ConnectTime); });
    Connect(socket, &QTcpSocket::connected, this, [end] { end(true); });
    Connect(socket, &QTcpSocket::errorOccurred, this, [end] { end(false); });
    PostCall(socket, [socket, timeout, host = host_, port = port_] {
        timeout->start(LookupTime);
        socket->connectToHost(host, static_cast<quint16>(port));
    });
    return socket;
}

static void DiscardSocket(QTcpSocket* socket) {
    if (socket->state() != QAbstractSocket::UnconnectedState) socket->abort();
    socket->deleteLater(); // the socket may be emitting a signal
}

void TRecordSender::TestAndResumeSending(std::function<void(bool ok)> done) {
    if (host_.isEmpty()) return PostCall(this, [done] { done(false); });
    auto socket = std::make_shared<QTcpSocket*>();
    *socket = ConnectNewSocket([this, socket, done = std::move(done)](bool ok) {
        DiscardSocket(*socket);
        if (ok && !waiting_.empty()) ScheduleSending();
        done(ok);
    });
}

void TRecordSender::ConnectToReceiver() {
    CloseConnection();
    if (host_.isEmpty()) return CloseAndFailWaiting(false);
    socket_ = ConnectNewSocket([this](bool ok) {
        if (!ok) return CloseAndFailWaiting(true);
        socket_->setSocketOption(QAbstractSocket::LowDelayOption, 1);
        EnableKeepAlive(socket_->socketDescriptor(), DeadTime);
        Connect(socket_, &QTcpSocket::readyRead, this, [this] { socket_->readAll(); });
        Connect(socket_, &QTcpSocket::bytesWritten, this, [this] {
            if (socket_->bytesToWrite() == 0) HandleRecordWritten();
        });
        Connect(socket_, &QTcpSocket::disconnected, this, [this] { HandleBrokenConnection(); });
        quietUntil_ = TClock::now() + HangUpTime;
        ScheduleSending();
        OnConnected();
    });
}

void TRecordSender::CloseConnection() {
    writeTimeout_.stop();
    hasWritten_ = false;
    QTcpSocket* const socket = std::exchange(socket_, nullptr);
    if (!socket) return;
    socket->disconnect(this);
    DiscardSocket(socket);
}

// --- Sending ---

void TRecordSender::ContinueSending() {
    if (waiting_.empty() || writeTimeout_.isActive()) return;
    if (!socket_) return ConnectToReceiver();
    if (!IsConnected()) return; // still connecting
    // Checks whether the receiver has hung up, since a write would still seem to work.
    socket_->waitForReadyRead(0);
    if (!IsConnected()) return; // HandleBrokenConnection() was called
    if (doesReceiverHangUp_) {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(quietUntil_ - TClock::now());
        if (left > 0ms) return sendTimer_.start(left);
        doesReceiverHangUp_ = !hasWritten_;
    }
    WriteNextRecord();
}

void TRecordSender::WriteNextRecord() {
    writeTimeout_.start(WriteTime);
    socket_->write(waiting_.front().Record);
}

void TRecordSender::HandleRecordWritten() {
    if (!writeTimeout_.isActive()) return;
    writeTimeout_.stop();
    hasWritten_ = true;
    TEntry entry = std::move(waiting_.front());
    waiting_.pop_front();
    entry.WrittenAt = TClock::now();
    entry.IsFailed = false;
    quietUntil_ = entry.WrittenAt + HangUpTime;
    written_.push_back(entry);
    if (!arrivalTimer_.isActive()) arrivalTimer_.start(HoldTime);
    ScheduleSending();
    ReportState(entry, Written);
}

void TRecordSender::ReportArrivedRecords() {
    const TClock::time_point now = TClock::now();
    while (!written_.empty() && written_.front().WrittenAt + HoldTime <= now) {
        const TEntry entry = std::move(written_.front());
        written_.pop_front();
        ReportState(entry, Arrived);
    }
    if (written_.empty()) return;
    arrivalTimer_.start(
        std::chrono::ceil<std::chrono::milliseconds>(written_.front().WrittenAt + HoldTime - now));
}

// --- When a connection ends ---

void TRecordSender::HandleBrokenConnection() {
    const bool isHangUp = socket_->error() == QAbstractSocket::RemoteHostClosedError;
    const bool hasWritten = hasWritten_;
    const bool isUsual =
        isHangUp && !written_.empty() && TClock::now() - written_.back().WrittenAt < WriteTime;
    CloseConnection();
    doesReceiverHangUp_ = isHangUp;
    RequeueOrReportWrittenRecords(isHangUp);
    if (!isUsual) OnBroken();
    if (waiting_.empty()) return;
    hasWritten ? ScheduleSending() : CloseAndFailWaiting(true);
}

void TRecordSender::RequeueOrReportWrittenRecords(bool isHangUp) {
    arrivalTimer_.stop();
    std::deque<TEntry> repeated, arrived;
    for (TEntry& entry : std::exchange(written_, {})) {
        const bool hasArrived = isHangUp && ++entry.HangUps > 1;
        (hasArrived ? arrived : repeated).push_back(std::move(entry));
    }
    waiting_.insert(waiting_.begin(), repeated.begin(), repeated.end());
    for (const TEntry& entry : arrived) ReportState(entry, Arrived);
}

void TRecordSender::CloseAndFailWaiting(bool triesAgain) {
    CloseConnection();
    std::deque<TEntry> failed;
    if (KeepsTrying) {
        for (TEntry& entry : waiting_) {
            if (!std::exchange(entry.IsFailed, true)) failed.push_back(entry);
        }
        if (triesAgain) sendTimer_.start(RetryTime);
    } else {
        failed = std::exchange(waiting_, {});
    }
    for (const TEntry& entry : failed) ReportState(entry, Failed);
}

void TRecordSender::Disconnect() {
    sendTimer_.stop();
    RequeueOrReportWrittenRecords(false);
    CloseAndFailWaiting(false);
}
