#include "online/network/PunchListener.h"

#include "framework/controls/forms/Guard.h"

#include <QNetworkProxy>
#include <QTcpSocket>

namespace {

constexpr int Silence = 100; // milliseconds within a record
constexpr int MostBrokenInARow = 3;
constexpr int LastMark = Zeit::GeraeteFehler + 14;
constexpr int LastDay = 60; // forwarded records have start number and leg in its place

bool IsPossible(const TOnlineStempelRec& punch) {
    return punch.CodeZeit >= 0 && punch.CodeZeit <= LastMark && punch.CodeNr <= SHRT_MAX;
}

QString AddressOf(const QTcpSocket& socket) {
    bool isV4 = false;
    const quint32 v4 = socket.peerAddress().toIPv4Address(&isV4);
    return (isV4 ? QHostAddress(v4) : socket.peerAddress()).toString();
}

} // namespace

// --- One sender ---

class TPunchListener::TConnection : public QObject {
public:
    TConnection(TPunchListener& listener, QTcpSocket& socket)
        : QObject(&listener.connections_),
          listener_(listener),
          socket_(socket),
          address_(AddressOf(socket)) {
        socket.setParent(this);
        socket.setSocketOption(QAbstractSocket::KeepAliveOption, 1);
        silence_.setSingleShot(true);
        Connect(&socket, &QTcpSocket::readyRead, this, [this] { Read(); });
        Connect(&socket, &QTcpSocket::disconnected, this, [this] { PeerHasGone(); });
        // This thread may have been busy while the rest came.
        Connect(&silence_, &QTimer::timeout, this, [this] {
            if (!socket_.waitForReadyRead(0)) Close();
        });
    }
    ~TConnection() override { socket_.disconnect(this); }

    void ReadAllAndClose() {
        const QDeadlineTimer deadline(Silence); // of one who never stops
        while (!isClosed_ && socket_.waitForReadyRead(0) && !deadline.hasExpired()) {
        }
        Close();
    }

private:
    void Read() {
        hasSent_ |= socket_.bytesAvailable() > 0;
        while (!isClosed_ && socket_.bytesAvailable() >= OnlineStempelSize) {
            Take(socket_.read(OnlineStempelSize));
        }
        if (!isClosed_ && socket_.bytesAvailable() > 0) {
            silence_.start(Silence);
        } else {
            silence_.stop();
        }
    }

    void Take(QByteArray bytes) {
        if (listener_.isEnciphered_) DecryptOnlineStempel(bytes);
        TOnlineStempelRec punch = TOnlineStempelRec::FromBytes(bytes);
        if (!IsPossible(punch)) {
            if (++broken_ == 1) listener_.OnError();
            if (broken_ == MostBrokenInARow) Close();
            return;
        }
        broken_ = 0;
        if (punch.CodeTag < 0 || punch.CodeTag > LastDay) punch.CodeTag = -1;
        listener_.OnPunch(punch);
    }

    void PeerHasGone() {
        Read();
        Close();
        if (!hasSent_) listener_.OnSilentPeer(address_);
    }

    void Close() {
        if (std::exchange(isClosed_, true)) return;
        const bool hasRest = socket_.bytesAvailable() > 0 && broken_ == 0;
        silence_.stop();
        socket_.disconnect(this);
        socket_.abort();
        deleteLater();
        if (hasRest) listener_.OnError();
    }

    TPunchListener& listener_;
    QTcpSocket& socket_;
    const QString address_;
    QTimer silence_;
    int broken_ = 0; // records in a row
    bool hasSent_ = false;
    bool isClosed_ = false;
};

// --- The port ---

TPunchListener::TPunchListener(bool isEnciphered) : isEnciphered_(isEnciphered) {
    server_.setProxy(QNetworkProxy::NoProxy);
    Connect(&server_, &QTcpServer::newConnection, this, [this] { Accept(); });
    // Qt takes no more connections after one has failed, say for lack of file handles.
    Connect(&server_, &QTcpServer::acceptError, this, [this] {
        PostCallAfter(this, 1000, [this] {
            if (IsRunning()) server_.resumeAccepting();
        });
    });
}

TPunchListener::~TPunchListener() = default;

void TPunchListener::Accept() {
    while (QTcpSocket* const socket = server_.nextPendingConnection()) {
        new TConnection(*this, *socket);
    }
}

TPunchListener::TStartResult TPunchListener::Start(int port) {
    Stop();
    if (port < 0 || port > 0xFFFF) return Failed;
    if (server_.listen(QHostAddress::Any, static_cast<quint16>(port))) return Started;
    return server_.serverError() == QAbstractSocket::AddressInUseError ? PortInUse : Failed;
}

void TPunchListener::Stop() {
    if (IsRunning()) server_.waitForNewConnection(0); // they may have sent already
    server_.close();
    for (QObject* connection : QObjectList(connections_.children())) {
        static_cast<TConnection*>(connection)->ReadAllAndClose();
    }
}
