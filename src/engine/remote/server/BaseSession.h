// A client's session on a server. After the login, it survives a lost connection: the client can
// resume it until the server manager removes it.
//
// Only the thread that holds a TKarteiLockedSession may use it, except for the functions under "For
// any thread".
#pragma once

#include "engine/remote/protocol/Handshake.h"
#include "engine/remote/protocol/LogRecord.h"
#include "engine/remote/protocol/SessionInfo.h"
#include "engine/remote/server/Ports.h"
#include "engine/support/threads/Semaphore.h"

#include <atomic>
#include <chrono>
#include <memory>
#include <mutex>

namespace kartei {

class TKarteiBaseServerThread;
class TKarteiServerManager;
class TKarteiSocketWrapper;

struct TKarteiClient : TKarteiClientIdentity {
    TKarteiVersion Version = 0;
    std::string Address;
    std::string UniqueID;           // of the session to resume
    std::uint32_t ServerThread = 0; // server's thread for this connection

    TKarteiLogRecord BuildLogRecord() const;
};

// A TKarteiSeat counts a connected user towards MaxConnections while it exists.
struct TKarteiSeatReleaser {
    void operator()(std::atomic<int>* taken) const { --*taken; }
};
using TKarteiSeat = std::unique_ptr<std::atomic<int>, TKarteiSeatReleaser>;

class TKarteiBaseSession {
public:
    TKarteiBaseSession(TKarteiServerManager& server, TKarteiPort port, const TKarteiClient& client);
    virtual ~TKarteiBaseSession() = default;

    // For any thread

    TKarteiServerManager& Server() const { return FServerManager; }
    TKarteiPort Port() const { return FPort; }
    int Handle() const { return Info().SessionID; }
    std::string UserName() const { return Info().UserName; }
    TKarteiSessionInfo Info() const;
    bool Connected() const;
    const std::string& UniqueID() const { return FUniqueID; }
    // Recognises the client by the session's UniqueID, old clients by process and thread.
    bool BelongsTo(const TKarteiClient& client) const;
    void CancelProgress(); // shuts the connection down, which ends waits for the client

    // Only for the thread that holds the session's lock

    TKarteiBaseServerThread* Thread() const { return FThread; } // null without a connection
    std::chrono::steady_clock::duration TimeWithoutConnection() const;
    // Contains the session's user and handle and, while connected, the client's data.
    TKarteiLogRecord BuildLogRecord() const;

    virtual void Connect(TKarteiBaseServerThread& thread, TKarteiSeat seat);
    // Separates the session from its connection. Returns the connection's socket, which is still
    // open, or null if there is no connection. The caller must shut down the socket. If he also
    // calls Release(), he must do so before the shutdown.
    virtual std::shared_ptr<TKarteiSocketWrapper> Disconnect();
    virtual void SetUserName(const std::string& userName);
    virtual void Release() {}                // closes all that the client has open
    virtual void RollbackAndRevokeLocks() {} // for a session without a connection
    virtual bool HoldsLocks() const { return false; }

    bool HasSeat() const { return FSeat != nullptr; }
    void SetSeat(TKarteiSeat seat) { FSeat = std::move(seat); }

    // Counts the connection for `userName` instead of the session's former user. Returns false if
    // `userName` has too many connections.
    bool ReserveUserConnection(const std::string& userName);
    void ReleaseUserConnection();

    // TKarteiServerSession overrides these to call the host program's event handlers.
    virtual void DisplayConnect() {}
    virtual void DisplayReconnect() {}
    virtual void DisplayLogin() {}
    virtual void DisplayLogout() {}
    virtual void DisplayDisconnect() {}

private:
    friend class TKarteiLockedSession;
    friend class TKarteiSessionTable;

    TKarteiServerManager& FServerManager;
    const TKarteiPort FPort;
    const std::string FUniqueID;
    const TKarteiClient FFirstClient;

    mutable std::mutex FInfoSection; // for the next two members
    TKarteiSessionInfo FInfo;
    std::shared_ptr<TKarteiSocketWrapper> FSocket;

    TKarteiSemaphore FLock{0, 1}; // held by the creator at first
    bool FRemoved = false;
    TKarteiBaseServerThread* FThread = nullptr;
    TKarteiSeat FSeat;
    std::string FCountedUser;
    std::chrono::steady_clock::time_point FDisconnected;
};

class TKarteiAdminSession final : public TKarteiBaseSession {
public:
    TKarteiAdminSession(TKarteiServerManager& server, const TKarteiClient& client)
        : TKarteiBaseSession(server, AdminPort, client) {}
};

} // namespace kartei
