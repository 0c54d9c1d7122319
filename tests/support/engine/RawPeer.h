// Faulty peers of a test server: a client of any version that sends arbitrary messages, and a proxy
// that loses or changes messages.
#pragma once

#include "support/engine/TestServer.h"

namespace kartei {

class TRawPeer {
public:
    static constexpr int Closed = -1; // returned if the server has hung up

    // Connects, but sends nothing.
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
    int Receive(); // returns the result code; Reply gets the body; throws on timeout
    template <class... T>
    int Call(std::uint16_t code, const T&... values) {
        Send(code, values...);
        return Receive();
    }

    int Connect();
    int Login(const std::string& user = "Admin",
              const std::string& password = TTestServer::Password);
    int Open(const std::string& user = "Admin"); // both
    int Reconnect(const TRawPeer& before);       // to the session of `before`, with its identity

    const TKarteiVersion ClientVersion;
    TKarteiClientIdentity Identity = {false, "PC1234", 77};
    std::int32_t SessionID = 0;
    std::string UniqueID;
    TKarteiUnpacker Reply;
    TKarteiCodec Codec;
    TKarteiSocketWrapper Socket;
};

// A proxy between clients and the server. Clients connect to it with the settings that Settings()
// returns. A fault is set for a request code, and happens once, at the next request with this code.
class TTestLine {
public:
    explicit TTestLine(TTestServer& server);

    TKarteiRemoteSettings Settings(const std::string& user = "Admin") const;
    void CutBefore(std::uint16_t code); // the request gets lost
    void CutAfter(std::uint16_t code);  // the reply gets lost
    void ChangeReply(std::uint16_t code, std::function<void(TKarteiBytes& body)> change);
    int Count(std::uint16_t code) const; // requests by clients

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
