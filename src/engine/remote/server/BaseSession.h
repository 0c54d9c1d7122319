// What a server keeps for one client. Once a user has logged in it outlives its connection, until
// the client comes back or the server manager removes it.
//
// One thread at a time works with it: the one that holds a TKarteiLockedSession. Only the group
// "For any thread" needs none.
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

// Who is at the other end of a connection.
struct TKarteiClient : TKarteiClientIdentity {
    TKarteiVersion Version = 0;
    std::string Address;
    std::string UniqueID;           // of the session that it wants back
    std::uint32_t ServerThread = 0; // that serves it

    TKarteiLogRecord LogRecord() const; // with these details
};

// One of the places that the configuration allows for connected clients; given back when it goes.
struct TKarteiLeaveSeat {
    void operator()(std::atomic<int>* taken) const { --*taken; }
};
using TKarteiSeat = std::unique_ptr<std::atomic<int>, TKarteiLeaveSeat>;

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
    // It has the id, or where the session's client was too old to get one, is the same thread.
    bool BelongsTo(const TKarteiClient& client) const;
    void CancelProgress(); // shuts the connection down, which ends waits for the client

    // Under the lock

    TKarteiBaseServerThread* Thread() const { return FThread; } // null without a connection
    std::chrono::steady_clock::duration TimeWithoutConnection() const;
    TKarteiLogRecord LogRecord() const; // with user and handle, and the client while it is there

    virtual void Connect(TKarteiBaseServerThread& thread, TKarteiSeat seat);
    // Gives the socket that it had, for the caller to shut down when all else is done.
    virtual std::shared_ptr<TKarteiSocketWrapper> Disconnect();
    virtual void SetUserName(const std::string& userName);
    virtual void Release() {} // all that the client has open
    // For the time when it has no connection. False when there were none.
    virtual bool GiveUpLocks() { return false; }
    virtual bool HoldsLocks() const { return false; }

    bool HasSeat() const { return FSeat != nullptr; }
    void TakeSeat(TKarteiSeat seat) { FSeat = std::move(seat); }

    // The connection counts against the limit of one user, or of none. False at that user's limit.
    bool CountConnection(const std::string& userName);
    void UncountConnection();

    // They tell the host program.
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

    mutable std::mutex FInfoSection; // of these two
    TKarteiSessionInfo FInfo;
    std::shared_ptr<TKarteiSocketWrapper> FSocket;

    TKarteiSemaphore FLock{0, 1}; // its maker has it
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
