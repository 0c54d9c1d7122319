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
    if (IsRunning()) server_.waitForNewConnection(0); // they may have sent already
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
    // Qt takes the end of those who wait for a failure, and tells no other until it has waited in
    // vain. Without that a lack of files would go untold, and be tried again without a pause.
    PostCall(this, [this] {
        if (IsRunning()) server_.waitForNewConnection(0);
    });
}

// Qt takes no more connections then. It also tells that error again when later there is just nobody
// left to accept.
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
