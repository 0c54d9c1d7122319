#include "online/network/PunchListener.h"

#include "data/race/OpTyp.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "platform/network/Connections.h"

#include <QTcpSocket>

namespace {

constexpr int Silence = 5000; // milliseconds within a record: over a slow link it comes in pieces
constexpr int LastTime = 100; // for one who never stops, when the port does
constexpr int MostBrokenInARow = 3;
constexpr int MaxConnections = 64;
constexpr std::size_t MostWaiting = 5000; // punches of one sender
constexpr int HoldTime = 100;             // milliseconds, between two looks whether they have gone
constexpr int LastMark = Zeit::GeraeteFehler + 14;
constexpr int LastDay = 60;
constexpr int NameLength = 20;

bool IsPossible(const TOnlineStempelRec& punch) {
    return punch.CodeZeit >= 0 && punch.CodeZeit <= LastMark && punch.CodeNr <= SHRT_MAX;
}

bool IsOpTyp(int opTyp) {
    using namespace OpTyp;
    return opTyp == Control || opTyp == Start || opTyp == Clear || opTyp == Check ||
           opTyp == Finish;
}

bool IsDay(int tag) {
    return tag >= -1 && tag <= LastDay;
}

// Forwarded records have it in place of the day.
bool HasRunner(const QByteArray& bytes) {
    const auto punch = TOnlineStempelRecExt::FromBytes(bytes);
    const int leg = SplitLNr(punch.LNr).Leg;
    return punch.StartNr > 0 && leg >= 1 && leg <= MaxLegs;
}

// What is deciphered wrongly, or wasn't enciphered, fits by chance in one field, but not in all.
bool AreAllFieldsPossible(const QByteArray& bytes) {
    const TOnlineStempelRec punch = TOnlineStempelRec::FromBytes(bytes);
    return static_cast<quint8>(bytes[0]) <= NameLength && IsOpTyp(punch.opTyp) &&
           (IsDay(punch.CodeTag) || HasRunner(bytes)) && IsPossible(punch);
}

// The transfers of the time taking and of other servers write plain records, and all have the same
// port by default.
TOnlineStempelRec DecodePunch(const QByteArray& plain) {
    QByteArray bytes = plain;
    DecryptOnlineStempel(bytes);
    if (AreAllFieldsPossible(bytes) || !AreAllFieldsPossible(plain)) {
        return TOnlineStempelRec::FromBytes(bytes);
    }
    TOnlineStempelRec punch = TOnlineStempelRec::FromBytes(plain);
    if (punch.CodeTag == 0) punch.CodeTag = -1; // Sunday, or a sender that knows no days
    return punch;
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
        socket.setReadBufferSize(MostWaiting * OnlineStempelSize);
        EnableKeepAlive(socket.socketDescriptor());
        silence_.setSingleShot(true);
        hold_.setSingleShot(true);
        Connect(&hold_, &QTimer::timeout, this, [this] { Read(); });
        Connect(&socket, &QTcpSocket::readyRead, this, [this] { Read(); });
        Connect(&socket, &QTcpSocket::disconnected, this, [this] { HandleDisconnect(); });
        // This thread may have been busy while the rest came.
        Connect(&silence_, &QTimer::timeout, this, [this] {
            if (!socket_.waitForReadyRead(0)) Close();
        });
    }
    ~TConnection() override { socket_.disconnect(this); }

    // Strangers come before senders, and among them who has been silent for longest.
    bool ClosesBefore(const TConnection& other) const {
        return std::tie(isSender_, lastHeard_) < std::tie(other.isSender_, other.lastHeard_);
    }
    bool IsClosed() const { return isClosed_; }

    void ProcessPendingData() { socket_.waitForReadyRead(0); }

    void ReadAllAndClose() {
        readsEverything_ = true;
        Read();
        const QDeadlineTimer deadline(LastTime);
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
        silence_.stop();
        while (!isClosed_ && socket_.bytesAvailable() >= OnlineStempelSize) {
            if (HasTooManyUnstored()) return hold_.start(HoldTime);
            ProcessRecord(socket_.read(OnlineStempelSize));
        }
        if (!isClosed_ && socket_.bytesAvailable() > 0) silence_.start(Silence);
    }

    // Those of others are among the ones that wait, so that he may have fewer.
    bool HasTooManyUnstored() {
        waiting_ = std::min(waiting_, listener_.UnstoredCount());
        return waiting_ >= MostWaiting && !readsEverything_;
    }

    void ProcessRecord(const QByteArray& bytes) {
        TOnlineStempelRec punch =
            listener_.isEnciphered_ ? DecodePunch(bytes) : TOnlineStempelRec::FromBytes(bytes);
        if (!IsPossible(punch)) {
            if (++broken_ == 1) listener_.OnError(ErrorText());
            if (broken_ == MostBrokenInARow) Close();
            return;
        }
        broken_ = 0;
        isSender_ = true;
        if (!IsDay(punch.CodeTag)) punch.CodeTag = -1;
        ++waiting_;
        listener_.OnPunch(punch);
    }

    void HandleDisconnect() {
        readsEverything_ = true;
        Read();
        Close();
        if (!hasSent_) listener_.OnSilentPeer(address_);
    }

    QString ErrorText() const { return MLText("Fehler beim Empfangen") + ": " + address_; }

    void Close() {
        if (std::exchange(isClosed_, true)) return;
        const bool hasRest = socket_.bytesAvailable() > 0 && broken_ == 0;
        silence_.stop();
        socket_.disconnect(this);
        socket_.abort();
        deleteLater();
        if (hasRest) listener_.OnError(ErrorText());
    }

    TPunchListener& listener_;
    QTcpSocket& socket_;
    const QString address_;
    QTimer silence_, hold_;
    std::size_t waiting_ = 0; // so many of his punches, at most
    TClock::time_point lastHeard_ = TClock::now();
    int broken_ = 0; // records in a row
    bool hasSent_ = false;
    bool isSender_ = false; // of punches
    bool readsEverything_ = false; // all that has come is taken now, however much it is
    bool isClosed_ = false;
};

// --- The port ---

TPunchListener::TPunchListener(bool isEnciphered) : isEnciphered_(isEnciphered) {}

TPunchListener::~TPunchListener() = default;

void TPunchListener::HandleConnection(QTcpSocket& socket) {
    if (connections_.children().size() >= MaxConnections) CloseConnectionIfFull();
    new TConnection(*this, socket);
}

void TPunchListener::CloseConnectionIfFull() {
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
                                                   return a->ClosesBefore(*b);
                                               });
    };
    // A punch may be waiting that makes a sender of it.
    TConnection* last = nullptr;
    for (int left = MaxConnections; TConnection* const connection = next(); last = connection) {
        if (connection == last || --left == 0) return connection->ReadAllAndClose();
        connection->ProcessPendingData();
    }
}

void TPunchListener::Stop() {
    TServerPort::Stop();
    for (QObject* connection : QObjectList(connections_.children())) {
        static_cast<TConnection*>(connection)->ReadAllAndClose();
    }
}
