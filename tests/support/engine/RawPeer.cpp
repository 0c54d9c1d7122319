#include "support/engine/RawPeer.h"

#include "engine/support/FieldValues.h"

namespace kartei {

namespace {

const std::size_t CodeOffset = 21;
const std::size_t BodySizeOffset = 23;

std::optional<TKarteiBytes> Next(TKarteiSocketWrapper& socket, const TKarteiCodec& codec) {
    const auto giveUp = [](bool) -> bool { throw EError("The peer neither answers nor hangs up"); };
    return ReceiveMessageBytes(socket, codec, {60000, MaxMessageSize, giveUp});
}

} // namespace

TRawPeer::TRawPeer(TTestServer& server, TKarteiPort port, TKarteiVersion version)
    : ClientVersion(version), Codec(server.ClientEngine, TTestServer::EncryptPassword) {
    Identity.Encrypted = port == AdminPort;
    Codec.PeerVersion = version; // the common version
    Socket.Open({.Address = "127.0.0.1", .Port = server.Port(port)});
}

void TRawPeer::SendBytes(std::span<const std::uint8_t> bytes) {
    SendMessageBytes(Socket, bytes);
}

int TRawPeer::Receive() {
    auto bytes = Next(Socket, Codec);
    if (!bytes) return Closed;
    TKarteiMessage reply = Codec.DecodeMessage(std::move(*bytes));
    Reply = std::move(reply.Body);
    return reply.Code;
}

int TRawPeer::Connect() {
    const int result = Call(REQUEST_CONNECTPARAMS, ClientVersion, Identity);
    if (result != 0) return result;
    TKarteiUnpacker(Reply).Unpack(SessionID, TKarteiVersion(), Since(BuildNumberVersion, 0),
                                  std::string(), Since(UniqueIDVersion, UniqueID));
    Codec.Encrypted = Identity.Encrypted;
    return 0;
}

int TRawPeer::Login(const std::string& user, const std::string& password) {
    return Call(REQUEST_LOGIN, SizedBlock(Codec.EncodeCredentials({user, password})));
}

int TRawPeer::Open(const std::string& user) {
    const int result = Connect();
    return result != 0 ? result : Login(user);
}

int TRawPeer::Reconnect(const TRawPeer& before) {
    Identity = before.Identity;
    SessionID = before.SessionID;
    UniqueID = before.UniqueID;
    const int result = Call(REQUEST_RECONNECT, ClientVersion, SessionID, Identity,
                            Since(UniqueIDVersion, UniqueID));
    if (result == 0) Codec.Encrypted = Identity.Encrypted;
    return result;
}

class TTestLine::TThread final : public TKarteiServerClientThread {
public:
    explicit TThread(TTestLine& line)
        : FLine(line), FCodec(line.FServer.ClientEngine, TTestServer::EncryptPassword) {}

private:
    void ServeConnection(const std::shared_ptr<TKarteiSocketWrapper>& client) override {
        TKarteiSocketWrapper server;
        server.Open({.Address = "127.0.0.1", .Port = FLine.FServer.Port()});
        FMishap = {};
        for (;;) {
            if (client->WaitForData(0) && !PassRequest(*client, server)) return;
            if (server.WaitForData(1) && !PassReply(server, *client)) return;
        }
    }

    bool PassRequest(TKarteiSocketWrapper& from, TKarteiSocketWrapper& to) {
        const auto bytes = Next(from, FCodec);
        if (!bytes) return false;
        FMishap = FLine.Note(LoadValue<std::uint16_t>(bytes->data() + CodeOffset));
        return !FMishap.CutBefore && SendMessageBytes(to, *bytes);
    }

    bool PassReply(TKarteiSocketWrapper& from, TKarteiSocketWrapper& to) {
        auto bytes = Next(from, FCodec);
        if (!bytes || FMishap.CutAfter) return false;
        if (const auto change = std::exchange(FMishap.Change, nullptr)) {
            const auto first = bytes->begin() + MessageHeaderSize;
            TKarteiBytes body(first, first + LoadValue<int>(bytes->data() + BodySizeOffset));
            change(body);
            bytes =
                FCodec.EncodeMessage(LoadValue<std::uint16_t>(bytes->data() + CodeOffset), body);
        }
        return SendMessageBytes(to, *bytes);
    }

    TTestLine& FLine;
    TKarteiCodec FCodec;
    TMishap FMishap;
};

TTestLine::TTestLine(TTestServer& server) : FServer(server) {
    FListener.OnGetThread = [this] { return std::make_unique<TThread>(*this); };
    FListener.Open({.Address = "127.0.0.1"});
}

TKarteiRemoteSettings TTestLine::Settings(const std::string& user) const {
    TKarteiRemoteSettings settings = FServer.Settings(user);
    settings.Port = FListener.Port();
    return settings;
}

void TTestLine::CutBefore(std::uint16_t code) {
    Add(code, {.CutBefore = true});
}

void TTestLine::CutAfter(std::uint16_t code) {
    Add(code, {.CutAfter = true});
}

void TTestLine::ChangeReply(std::uint16_t code, std::function<void(TKarteiBytes&)> change) {
    Add(code, {.Change = std::move(change)});
}

void TTestLine::Add(std::uint16_t code, TMishap mishap) {
    const std::lock_guard lock(FSection);
    FMishaps.emplace(code, std::move(mishap));
}

auto TTestLine::Note(std::uint16_t code) -> TMishap {
    const std::lock_guard lock(FSection);
    FSeen.insert(code);
    const auto first = FMishaps.lower_bound(code);
    return FMishaps.contains(code) ? FMishaps.extract(first).mapped() : TMishap();
}

int TTestLine::Count(std::uint16_t code) const {
    const std::lock_guard lock(FSection);
    return static_cast<int>(FSeen.count(code));
}

} // namespace kartei
