#include "finish/readout/CardServer.h"

#include "base/Errors.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "platform/network/Connections.h"

#include <QCryptographicHash>
#include <QRegularExpression>
#include <QTcpSocket>

namespace {

constexpr int MaxLine = 8192;
constexpr int MaxSenders = 64;
constexpr int MaxChipNr = 99999999;
constexpr int MaxCodeNr = 9998;
constexpr int LoginTime = 10000; // ms
constexpr char PasswordWord[] = "password ";

// Passwords are compared by their hashes, so that the time this takes reveals nothing.
QByteArray Hash(const QByteArray& password) {
    return QCryptographicHash::hash(password, QCryptographicHash::Sha256);
}

std::optional<int> ParseNumber(const QString& text, int min, int max) {
    bool isNumber = false;
    const int number = text.toInt(&isNumber);
    return isNumber && number >= min && number <= max ? std::optional(number) : std::nullopt;
}

std::optional<int> ParseTime(const QString& text) {
    static const QRegularExpression form(R"(^([01]?\d|2[0-3]):([0-5]\d):([0-5]\d)(?:\.(\d\d?))?$)");
    if (text == "-") return Zeit::NotRecorded;
    const QRegularExpressionMatch time = form.match(text);
    if (!time.hasMatch()) return {};
    return time.captured(1).toInt() * Zeit::Stunde + time.captured(2).toInt() * Zeit::Minute +
           time.captured(3).toInt() * Zeit::Sekunde +
           time.captured(4).leftJustified(2, '0').toInt();
}

} // namespace

std::optional<TBaseControlCard> ParseCardLine(const QString& line, bool isDaze) {
    const QStringList words = line.simplified().split(' ');
    const std::optional<int> chipNr = ParseNumber(words.value(1), 1, MaxChipNr);
    if (words[0] != "card" || !chipNr) return {};
    TBaseControlCard card;
    card.ChipNr = *chipNr;
    card.ChipVersion = isDaze ? ChipTyp::Daze : ChipTyp::SI8;
    card.LeseZeit = QDateTime::currentDateTime();
    const QHash<QString, TStempelRec*> stations{{"clear", &card.ClearStempel},
                                                {"check", &card.CheckStempel},
                                                {"start", &card.StartStempel},
                                                {"finish", &card.ZielStempel}};
    std::optional<int> tag = -1;
    for (const QString& word : words.mid(2)) {
        const QString name = word.section('=', 0, 0), value = word.section('=', 1);
        if (name == "day") {
            if (!(tag = ParseNumber(value, 0, 6))) return {};
            continue;
        }
        const std::optional<int> zeit = ParseTime(value), codeNr = ParseNumber(name, 1, MaxCodeNr);
        if (!zeit || (!codeNr && !stations.contains(name))) return {};
        (codeNr ? card.Stempel.emplace_back() : *stations[name]) = {codeNr.value_or(0), *tag,
                                                                    *zeit};
    }
    return card;
}

class TCardServer::TSender : public QObject {
public:
    TSender(QTcpSocket& socket, QObject* server) : QObject(server), Socket(socket) {
        socket.setParent(this);
    }
    void Answer(const QByteArray& line) {
        Socket.write(line + '\n');
        Socket.flush(); // sends it now, since the window may be busy for a while
    }
    QString Address() const { return Socket.peerAddress().toString().remove("::ffff:"); }

    // Connections without a login are closed first, then the one that has been silent for longest.
    bool ClosesBefore(const TSender& other) const {
        return std::tie(IsAdmitted, LastHeard) < std::tie(other.IsAdmitted, other.LastHeard);
    }

    QTcpSocket& Socket;
    bool IsAdmitted = false;
    std::chrono::steady_clock::time_point LastHeard = std::chrono::steady_clock::now();
    QByteArray LastRejected; // reported once, since a sender may repeat it for hours
};

void TCardServer::Start(int port, const QString& password) {
    Stop();
    if (password.isEmpty()) throw EError(MLText("Eingabe fehlt").toStdString());
    passwordHash_ = Hash(password.toUtf8());
    if (TServerPort::Start(port) == Started) return;
    throw EError((MLText("Dieser Port kann nicht geoeffnet werden:") + ' ' + QString::number(port))
                     .toStdString());
}

void TCardServer::Stop() {
    TServerPort::Stop();
    for (QTcpSocket* socket : findChildren<QTcpSocket*>()) socket->abort();
}

// If there are too many connections, closes one, preferably one without a login. First reads all
// connections, since a password may just have arrived.
void TCardServer::CloseExcessConnection() {
    std::vector<TSender*> open;
    for (QTcpSocket* socket : findChildren<QTcpSocket*>()) {
        auto* const sender = static_cast<TSender*>(socket->parent());
        socket->waitForReadyRead(0);
        if (socket->state() == QAbstractSocket::ConnectedState) open.push_back(sender);
    }
    if (std::ssize(open) < MaxSenders) return;
    (*std::ranges::min_element(open, [](const TSender* a, const TSender* b) {
        return a->ClosesBefore(*b);
    }))->Socket.abort();
}

void TCardServer::HandleConnection(QTcpSocket& socket) {
    if (children().size() >= MaxSenders) CloseExcessConnection();
    auto* const sender = new TSender(socket, this);
    socket.setReadBufferSize(2 * MaxLine);
    EnableKeepAlive(socket.socketDescriptor());
    Connect(&socket, &QTcpSocket::readyRead, sender, [this, sender] { Read(*sender); });
    Connect(&socket, &QTcpSocket::disconnected, sender, [sender] { sender->deleteLater(); });
    PostCallAfter(sender, LoginTime, [this, sender] {
        Read(*sender);
        if (!sender->IsAdmitted) sender->Socket.abort();
    });
}

bool TCardServer::AcceptOrRejectSender(TSender& sender, const QByteArray& line) {
    sender.IsAdmitted =
        line.startsWith(PasswordWord) && Hash(line.mid(qstrlen(PasswordWord))) == passwordHash_;
    OnLogin(sender.Address(), sender.IsAdmitted);
    sender.Answer(sender.IsAdmitted ? "OK" : "ERROR password");
    if (!sender.IsAdmitted) sender.Socket.close();
    return sender.IsAdmitted;
}

void TCardServer::Read(TSender& sender) {
    if (sender.Socket.bytesAvailable() > 0) sender.LastHeard = std::chrono::steady_clock::now();
    while (sender.Socket.isOpen() && sender.Socket.canReadLine()) {
        QByteArray line = sender.Socket.readLine();
        while (line.endsWith('\n') || line.endsWith('\r')) line.chop(1);
        if (!sender.IsAdmitted) {
            if (!AcceptOrRejectSender(sender, line)) return;
        } else if (const auto card = ParseCardLine(QString::fromUtf8(line), IsDaze)) {
            Cards.push_back(*card);
            unacknowledged_.emplace_back(&sender, card->ChipNr);
            OnCard();
        } else if (!line.isEmpty()) {
            sender.Answer("ERROR card");
            if (std::exchange(sender.LastRejected, line) != line) OnRejected(sender.Address());
        }
    }
    if (sender.Socket.bytesAvailable() > MaxLine) sender.Socket.abort();
}

void TCardServer::AcknowledgeCards(int count) {
    for (; count > 0 && !unacknowledged_.empty(); --count, unacknowledged_.pop_front()) {
        const auto& [connection, chipNr] = unacknowledged_.front();
        auto* const sender = static_cast<TSender*>(connection.data());
        if (sender && sender->Socket.isOpen()) sender->Answer("OK " + QByteArray::number(chipNr));
    }
}
