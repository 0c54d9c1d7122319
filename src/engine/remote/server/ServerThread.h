// The thread that serves a connection: it reads each request, calls its handler and sends the
// reply. Afterwards the thread may serve another connection.
//
// ServerLogins.cpp handles connecting and logging in. The handlers of all other requests are in
// requests/. Only the thread itself may use this class. The holder of the session's lock may also
// call Client().
#pragma once

#include "engine/remote/protocol/Callbacks.h"
#include "engine/remote/protocol/Codec.h"
#include "engine/remote/server/SessionTable.h"
#include "engine/remote/sockets/ServerSocket.h"

#include <optional>

namespace kartei {

struct TKarteiRefusal;

class TKarteiBaseServerThread : public TKarteiServerClientThread {
public:
    TKarteiServerManager& Server() const { return FServerManager; }
    const TKarteiClient& Client() const { return FClient; }
    const std::shared_ptr<TKarteiSocketWrapper>& Socket() const { return FSocket; }
    TKarteiLogRecord
    BuildLogRecord() const; // with client, session and current request, but no user

    // Sends a callback. If its type has an answer, waits for it and meanwhile handles the client's
    // requests. A timeout ends the connection, because a late answer would be taken for a request.
    std::optional<TKarteiUnpacker> SendCallback(TKarteiCallbackType type,
                                                const std::function<void(TKarteiPacker&)>& pack);

protected:
    TKarteiBaseServerThread(TKarteiServerManager& server, TKarteiPort port)
        : FServerManager(server), FPort(port) {}

    virtual TKarteiSessionPtr CreateSession() const = 0;

private:
    struct TReply {
        std::uint16_t ResultCode;
        TKarteiPacker Body;
    };
    // The callback whose answer the server awaits while it handles a request.
    using TAwaitedCallback = std::optional<TKarteiCallbackType>;

    void ServeConnection(const std::shared_ptr<TKarteiSocketWrapper>& socket) final;
    void Initialize(const std::shared_ptr<TKarteiSocketWrapper>& socket);
    void Reset();
    void ServeRequest();
    std::optional<TKarteiBytes> Receive();
    TKarteiMessage DecodeRequest(TKarteiBytes bytes);
    void ProcessReceive(TKarteiMessage& request, TAwaitedCallback awaitedCallback);
    void Send(const TReply& reply);
    bool IsStranger() const { return !FSession || FSession->UserName().empty(); }
    bool HoldsLocks();
    std::size_t MaxRequestSize() const;

    std::optional<TReply> HandleReceive(TKarteiMessage& request, TAwaitedCallback awaitedCallback);
    TReply Dispatch(TKarteiMessage& request, TAwaitedCallback awaitedCallback);
    TKarteiLockedSession LockOwnSession(std::uint32_t timeout = TKarteiLockedSession::LockTimeout);

    TReply BuildReply(std::uint16_t resultCode = 0) const;
    TReply InvalidRequestReply() const;
    TReply LogErrorAndReply(const std::exception& error, const std::string& data = {});
    void LogError(const std::exception& error, const std::string& user, const std::string& data);

    // Connecting and logging in (ServerLogins.cpp)
    TReply HandleHandshake(TKarteiMessage& request);
    TReply HandleConnect(TKarteiUnpacker& in);
    TReply HandleReconnect(TKarteiUnpacker& in);
    TReply HandleLogin(TKarteiUnpacker& in);
    const TKarteiRefusal* FindRefusal() const;
    const TKarteiRefusal* AcquireSeatOrFindRefusal(TKarteiSeat& seat) const;
    bool LacksEncryption() const;
    TReply RejectRequest(const TKarteiRefusal& refusal, const char* operation,
                         const TKarteiLogRecord& details);

    TKarteiServerManager& FServerManager;
    const TKarteiPort FPort;

    std::shared_ptr<TKarteiSocketWrapper> FSocket;
    std::optional<TKarteiCodec> FCodec;
    TKarteiClient FClient;
    TKarteiSessionPtr FSession; // may belong to another connection by now
    std::uint16_t FRequestCode = 0;
    int FWaitingCallbacks = 0;
    bool FCloseAfterSend = false;
};

class TKarteiServerThread final : public TKarteiBaseServerThread {
public:
    explicit TKarteiServerThread(TKarteiServerManager& server)
        : TKarteiBaseServerThread(server, MainPort) {}

private:
    TKarteiSessionPtr CreateSession() const override;
};

class TKarteiAdminThread final : public TKarteiBaseServerThread {
public:
    explicit TKarteiAdminThread(TKarteiServerManager& server)
        : TKarteiBaseServerThread(server, AdminPort) {}

private:
    TKarteiSessionPtr CreateSession() const override;
};

} // namespace kartei
