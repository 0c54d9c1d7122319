// Peers of a test server that keep to no rules: a client that sends whatever it is told, as any
// version, and a line that loses or changes messages on their way.
#pragma once

#include "support/engine/TestServer.h"

namespace kartei {

class TRawPeer {
public:
    static constexpr int Closed = -1; // in place of a result: the server has hung up

    // Has a connection, and has sent nothing yet.
    explicit TRawPeer(TTestServer& server, TKarteiPort port = MainPort,
                      TKarteiVersion version = TKarteiEngineManager::EngineVersion());

    void SendBytes(std::span<const std::uint8_t> bytes);
    template <class... T>
    TKarteiBytes Message(std::uint16_t code, const T&... values) const {
        return Codec.EncodeMessage(code, TKarteiPacker(ClientVersion).Pack(values...).Body());
    }
    template <class... T>
    void Send(std::uint16_t code, const T&... values) {
        SendBytes(Message(code, values...));
    }
    int Receive(); // the result code, with the body in Reply; raises when nothing happens
    template <class... T>
    int Call(std::uint16_t code, const T&... values) {
        Send(code, values...);
        return Receive();
    }

    int Connect();
    int Login(const std::string& user = "Admin",
              const std::string& password = TTestServer::Password);
    int Open(const std::string& user = "Admin"); // both
    int Reconnect(const TRawPeer& before);       // with its identity, to its session

    const TKarteiVersion ClientVersion;
    TKarteiClientIdentity Identity = {false, "PC1234", 77};
    std::int32_t SessionID = 0;
    std::string UniqueID;
    TKarteiUnpacker Reply;
    TKarteiCodec Codec;
    TKarteiSocketWrapper Socket;
};

// Stands between plain clients and the server: give them its port. Each mishap happens once, to the
// next request with that code.
class TTestLine {
public:
    explicit TTestLine(TTestServer& server);

    TKarteiRemoteSettings Settings(const std::string& user = "Admin") const;
    void CutBefore(std::uint16_t code); // the server never gets the request
    void CutAfter(std::uint16_t code);  // it carries it out, and the reply is lost
    void ChangeReply(std::uint16_t code, std::function<void(TKarteiBytes& body)> change);
    int Count(std::uint16_t code) const; // of the requests that clients have sent

private:
    class TThread;
    struct TMishap {
        bool CutBefore = false;
        bool CutAfter = false;
        std::function<void(TKarteiBytes&)> Change = {};
    };
    void Add(std::uint16_t code, TMishap mishap);
    TMishap Note(std::uint16_t code);

    TTestServer& FServer;
    mutable std::mutex FSection;
    std::multimap<std::uint16_t, TMishap> FMishaps;
    std::multiset<std::uint16_t> FSeen;
    TKarteiServerSocket FListener;
};

} // namespace kartei
