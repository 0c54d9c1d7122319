#include "online/network/PunchListener.h"

#include "data/race/OpTyp.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "platform/network/Connections.h"

#include <QTcpSocket>

namespace {

constexpr int Silence = 5000; // ms to wait for the rest of a record on a slow connection
constexpr int LastTime = 100; // ms to read on before closing, if the sender doesn't stop
constexpr int MostBrokenInARow = 3;
constexpr int MaxConnections = 64;
constexpr std::size_t MostWaiting = 5000; // unstored punches of one sender
constexpr int HoldTime = 100;             // ms to pause a sender that has more
constexpr int LastMark = Zeit::GeraeteFehler + 14;
constexpr int LastDay = 60;
constexpr int NameLength = 20;

bool IsPossible(const TOnlineStempelRec& punch) {
    return punch.CodeZeit >= 0 && punch.CodeZeit <= LastMark && punch.CodeNr <= SHRT_MAX;
}

bool IsOpTypWithCard(int opTyp) {
    using namespace OpTyp;
    return opTyp == Control || opTyp == Start || opTyp == Clear || opTyp == Check ||
           opTyp == Finish;
}

bool IsDayOrUnknown(int tag) {
    return tag >= -1 && tag <= LastDay;
}

// Returns whether another server has forwarded the record. Such a record has a bib number and a
// leg instead of the day.
bool HasRunner(const QByteArray& bytes) {
    const auto punch = TOnlineStempelRecExt::FromBytes(bytes);
    const int leg = SplitLNr(punch.LNr).Leg;
    return punch.StartNr > 0 && leg >= 1 && leg <= MaxLegs;
}

// Checks all fields, since a single field of a wrongly decrypted record may be valid by chance.
bool AreAllFieldsPossible(const QByteArray& bytes) {
    const TOnlineStempelRec punch = TOnlineStempelRec::FromBytes(bytes);
    return static_cast<quint8>(bytes[0]) <= NameLength && IsOpTypWithCard(punch.opTyp) &&
           (IsDayOrUnknown(punch.CodeTag) || HasRunner(bytes)) && IsPossible(punch);
}

// Time-taking PCs and other servers send plain records.
TOnlineStempelRec DecodeEncryptedOrPlain(const QByteArray& received) {
    QByteArray bytes = received;
    DecryptOnlineStempel(bytes);
    if (AreAllFieldsPossible(bytes) || !AreAllFieldsPossible(received)) {
        return TOnlineStempelRec::FromBytes(bytes);
    }
    TOnlineStempelRec punch = TOnlineStempelRec::FromBytes(received);
    if (punch.CodeTag == 0) punch.CodeTag = -1; // unknown: 0 is Sunday or a sender without days
    return punch;
}

QString PeerAddressOf(const QTcpSocket& socket) {
    bool isV4 = false;
    const quint32 v4 = socket.peerAddress().toIPv4Address(&isV4);
    return (isV4 ? QHostAddress(v4) : socket.peerAddress()).toString();
}

} // namespace

// --- One connection ---

class TPunchListener::TConnection : public QObject {
    using TClock = std::chrono::steady_clock;

public:
    TConnection(TPunchListener& listener, QTcpSocket& socket)
        : QObject(&listener.connections_),
          listener_(listener),
          socket_(socket),
          address_(PeerAddressOf(socket)) {
        socket.setParent(this);
        socket.setReadBufferSize(MostWaiting * OnlineStempelSize);
        EnableKeepAlive(socket.socketDescriptor());
        silence_.setSingleShot(true);
        hold_.setSingleShot(true);
        Connect(&hold_, &QTimer::timeout, this, [this] { Read(); });
        Connect(&socket, &QTcpSocket::readyRead, this, [this] { Read(); });
        Connect(&socket, &QTcpSocket::disconnected, this, [this] { HandleDisconnect(); });
        // Before closing, checks for data that has arrived while this thread was busy.
        Connect(&silence_, &QTimer::timeout, this, [this] {
            if (!socket_.waitForReadyRead(0)) Close();
        });
    }
    ~TConnection() override { socket_.disconnect(this); }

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

    // waiting_ may be too high, since it isn't lowered when punches are stored. So limits it to the
    // number of unstored punches of all senders.
    bool HasTooManyUnstored() {
        waiting_ = std::min(waiting_, listener_.UnstoredCount());
        return waiting_ >= MostWaiting && !readsEverything_;
    }

    void ProcessRecord(const QByteArray& bytes) {
        TOnlineStempelRec punch = listener_.isEnciphered_ ? DecodeEncryptedOrPlain(bytes)
                                                          : TOnlineStempelRec::FromBytes(bytes);
        if (!IsPossible(punch)) {
            if (++broken_ == 1) listener_.OnError(ErrorText());
            if (broken_ == MostBrokenInARow) Close();
            return;
        }
        broken_ = 0;
        isSender_ = true;
        if (!IsDayOrUnknown(punch.CodeTag)) punch.CodeTag = -1;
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
    std::size_t waiting_ = 0; // at most this many punches of this sender aren't stored yet
    TClock::time_point lastHeard_ = TClock::now();
    int broken_ = 0; // invalid records in a row
    bool hasSent_ = false;
    bool isSender_ = false;        // has sent a valid punch
    bool readsEverything_ = false; // processes all received data, whatever the limit
    bool isClosed_ = false;
};

// --- The port ---

TPunchListener::TPunchListener(bool isEnciphered) : isEnciphered_(isEnciphered) {}

TPunchListener::~TPunchListener() = default;

void TPunchListener::HandleConnection(QTcpSocket& socket) {
    if (connections_.children().size() >= MaxConnections) CloseExcessConnection();
    new TConnection(*this, socket);
}

void TPunchListener::CloseExcessConnection() {
    const auto findNext = [this] {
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
    // Reads a connection's pending data before closing it: they may be the sender's first punch.
    TConnection* previous = nullptr;
    for (int triesLeft = MaxConnections; TConnection* const connection = findNext();
         previous = connection) {
        if (connection == previous || --triesLeft == 0) return connection->ReadAllAndClose();
        connection->ProcessPendingData();
    }
}

void TPunchListener::Stop() {
    TServerPort::Stop();
    for (QObject* connection : QObjectList(connections_.children())) {
        static_cast<TConnection*>(connection)->ReadAllAndClose();
    }
}
