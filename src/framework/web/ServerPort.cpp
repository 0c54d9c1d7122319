#include "framework/web/ServerPort.h"

#include "framework/controls/forms/Guard.h"
#include "platform/files/OpenFiles.h"

#include <QNetworkProxy>
#include <QTcpSocket>

static constexpr int RetryTime = 1000; // milliseconds
static constexpr int MaxPending = 30;

TServerPort::TServerPort() {
    server_.setProxy(QNetworkProxy::NoProxy);
    Connect(&server_, &QTcpServer::newConnection, this, [this] { Accept(); });
    Connect(&server_, &QTcpServer::acceptError, this, [this] { HandleAcceptError(); });
    retryTimer_.setSingleShot(true);
    retryTimer_.setInterval(RetryTime);
    Connect(&retryTimer_, &QTimer::timeout, this, [this] { RetryAccepting(); });
}

TServerPort::TStartResult TServerPort::Start(int port) {
    Stop();
    if (port < 0 || port > 0xFFFF) return Failed;
    if (server_.listen(QHostAddress::Any, static_cast<quint16>(port))) return Started;
    return server_.serverError() == QAbstractSocket::AddressInUseError ? PortInUse : Failed;
}

void TServerPort::Stop() {
    server_.setMaxPendingConnections(MaxPending);
    // Accepts waiting clients, so that data that they have already sent isn't lost.
    if (IsRunning()) server_.waitForNewConnection(0);
    server_.close();
    retryTimer_.stop();
    isOutOfFileHandles_ = hasAccepted_ = false;
}

void TServerPort::Accept() {
    while (QTcpSocket* const socket = server_.nextPendingConnection()) {
        hasAccepted_ = true;
        HandleConnection(*socket);
    }
    if (AreFileHandlesScarce()) return PauseAccepting();
    SetOutOfFileHandles(false);
    // After the last waiting client was accepted, Qt no longer reports errors, such as a lack of
    // file handles. Qt reports them again after waitForNewConnection() has timed out.
    PostCall(this, [this] {
        if (IsRunning()) server_.waitForNewConnection(0);
    });
}

// After an error, Qt stops accepting connections. It may report the same error again after the next
// accepted connection, although nothing has failed. In this case, resumes at once.
void TServerPort::HandleAcceptError() {
    if (std::exchange(hasAccepted_, false)) return PostCall(this, [this] { ResumeAccepting(); });
    if (server_.serverError() == QAbstractSocket::SocketResourceError) return PauseAccepting();
    retryTimer_.start();
}

// --- Too few files ---

void TServerPort::PauseAccepting() {
    server_.setMaxPendingConnections(0);
    retryTimer_.start();
    SetOutOfFileHandles(true);
}

void TServerPort::RetryAccepting() {
    if (AreFileHandlesScarce()) return PauseAccepting();
    SetOutOfFileHandles(false);
    ResumeAccepting();
}

void TServerPort::ResumeAccepting() {
    if (!IsRunning()) return;
    server_.setMaxPendingConnections(MaxPending);
    server_.resumeAccepting();
}

void TServerPort::SetOutOfFileHandles(bool isLacking) {
    if (std::exchange(isOutOfFileHandles_, isLacking) != isLacking) OnOutOfFileHandlesChanged();
}
