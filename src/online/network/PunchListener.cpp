#include "online/network/PunchListener.h"

#include "framework/controls/forms/Guard.h"

#include <QTcpSocket>

namespace {

constexpr int Silence = 100; // milliseconds within a record
constexpr int MostBrokenInARow = 3;
constexpr int MaxConnections = 64;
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
    using TClock = std::chrono::steady_clock;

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

    // Strangers come before senders, and among them who has been silent for longest.
    bool GivesWayTo(const TConnection& other) const {
        return std::tie(isSender_, lastHeard_) < std::tie(other.isSender_, other.lastHeard_);
    }
    bool IsClosed() const { return isClosed_; }

    void TakeWhatIsThere() { socket_.waitForReadyRead(0); }

    void ReadAllAndClose() {
        const QDeadlineTimer deadline(Silence); // of one who never stops
        while (!isClosed_ && socket_.waitForReadyRead(0) && !deadline.hasExpired()) {
        }
        Close();
    }

private:
    void Read() {
        if (socket_.bytesAvailable() > 0) {
            hasSent_ = true;
            lastHeard_ = TClock::now();
        }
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
        isSender_ = true;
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
    TClock::time_point lastHeard_ = TClock::now();
    int broken_ = 0; // records in a row
    bool hasSent_ = false;
    bool isSender_ = false; // of punches
    bool isClosed_ = false;
};

// --- The port ---

TPunchListener::TPunchListener(bool isEnciphered) : isEnciphered_(isEnciphered) {}

TPunchListener::~TPunchListener() = default;

void TPunchListener::TakeConnection(QTcpSocket& socket) {
    if (connections_.children().size() >= MaxConnections) MakeRoom();
    new TConnection(*this, socket);
}

void TPunchListener::MakeRoom() {
    const auto next = [this] {
        std::vector<TConnection*> open;
        for (QObject* each : connections_.children()) {
            auto* const connection = static_cast<TConnection*>(each);
            if (!connection->IsClosed()) open.push_back(connection);
        }
        return std::ssize(open) < MaxConnections
                   ? nullptr
                   : *std::ranges::min_element(open,
                                               [](const TConnection* a, const TConnection* b) {
                                                   return a->GivesWayTo(*b);
                                               });
    };
    // A punch may be waiting that makes a sender of it.
    TConnection* last = nullptr;
    for (int left = MaxConnections; TConnection* const connection = next(); last = connection) {
        if (connection == last || --left == 0) return connection->ReadAllAndClose();
        connection->TakeWhatIsThere();
    }
}

void TPunchListener::Stop() {
    TServerPort::Stop();
    for (QObject* connection : QObjectList(connections_.children())) {
        static_cast<TConnection*>(connection)->ReadAllAndClose();
    }
}
