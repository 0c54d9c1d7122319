#include "finish/transfer/RecordSender.h"

#include "framework/controls/forms/Guard.h"

#include <QNetworkProxy>
#include <QTcpSocket>

// In milliseconds.
static constexpr int LookupTime = 5000; // of the receiver's name
static constexpr int ConnectTime = 1500;
static constexpr int WriteTime = 5000;

TRecordSender::TRecordSender() {
    timeout_.setSingleShot(true);
    Connect(&timeout_, &QTimer::timeout, this, [this] { Disconnect(); });
}

TRecordSender::~TRecordSender() {
    DropSocket();
}

void TRecordSender::SetReceiver(const QString& host, int port) {
    if (host == host_ && port == port_) return;
    Disconnect();
    host_ = host;
    port_ = port;
}

bool TRecordSender::IsConnected() const {
    return socket_ && socket_->state() == QAbstractSocket::ConnectedState;
}

void TRecordSender::Send(const QByteArray& record, TDone done) {
    waiting_.push_back({record, std::move(done)});
    PostCall(this, [this] { Step(); });
}

void TRecordSender::Test(TDone done) {
    Send({}, std::move(done));
}

void TRecordSender::Step() {
    if (waiting_.empty() || timeout_.isActive()) return;
    // The receiver may have closed while this thread was busy; a write would still seem to work.
    if (IsConnected()) socket_->waitForReadyRead(0);
    if (!IsConnected() || waiting_.front().Record.isEmpty()) return Open();
    timeout_.start(WriteTime);
    socket_->write(waiting_.front().Record);
}

void TRecordSender::Open() {
    DropSocket();
    if (host_.isEmpty() || port_ <= 0 || port_ > 0xFFFF) return Disconnect();
    socket_ = new QTcpSocket(this);
    socket_->setProxy(QNetworkProxy::NoProxy);
    Connect(socket_, &QTcpSocket::hostFound, this, [this] { timeout_.start(ConnectTime); });
    Connect(socket_, &QTcpSocket::connected, this, [this] { Connected(); });
    Connect(socket_, &QTcpSocket::readyRead, this, [this] { socket_->readAll(); });
    Connect(socket_, &QTcpSocket::bytesWritten, this, [this] {
        if (socket_->bytesToWrite() == 0) Succeed();
    });
    Connect(socket_, &QTcpSocket::stateChanged, this, [this](QAbstractSocket::SocketState state) {
        if (state == QAbstractSocket::UnconnectedState && timeout_.isActive()) Disconnect();
    });
    timeout_.start(LookupTime);
    socket_->connectToHost(host_, static_cast<quint16>(port_));
}

void TRecordSender::Connected() {
    timeout_.stop();
    socket_->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    socket_->setSocketOption(QAbstractSocket::KeepAliveOption, 1);
    if (waiting_.front().Record.isEmpty()) {
        DropSocket();
        return Succeed();
    }
    timeout_.start(WriteTime);
    socket_->write(waiting_.front().Record);
    OnConnected();
}

void TRecordSender::Succeed() {
    timeout_.stop();
    const TDone done = std::move(waiting_.front().Done);
    waiting_.pop_front();
    PostCall(this, [this] { Step(); });
    if (done) done(true);
}

void TRecordSender::Disconnect() {
    DropSocket();
    for (const TWaiting& record : std::exchange(waiting_, {})) {
        if (record.Done) Guarded([&] { record.Done(false); });
    }
}

// It may be in the middle of a signal.
void TRecordSender::DropSocket() {
    timeout_.stop();
    QTcpSocket* const socket = std::exchange(socket_, nullptr);
    if (!socket) return;
    socket->disconnect(this);
    if (socket->state() == QAbstractSocket::ConnectedState) socket->abort();
    socket->deleteLater();
}
