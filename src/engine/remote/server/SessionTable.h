// All sessions of a server by their handles, with the lock of each.
//
// The table locks itself only briefly, and never while waiting for a session. A thread that has
// locked a session may use the configuration or the log, which therefore must not lock sessions.
#pragma once

#include "engine/remote/server/BaseSession.h"
#include "engine/support/HandleObjects.h"

#include <functional>
#include <vector>

namespace kartei {

using TKarteiSessionPtr = std::shared_ptr<TKarteiBaseSession>;

// Locks a session while this object exists. The object is empty if the session was removed.
class TKarteiLockedSession {
public:
    static constexpr std::uint32_t LockTimeout = 2000; // milliseconds

    TKarteiLockedSession() = default;
    // These two throw KARTEI_SESSIONLOCK after the timeout.
    static TKarteiLockedSession Lock(TKarteiSessionPtr session,
                                     std::uint32_t timeout = LockTimeout);
    static TKarteiLockedSession
    CancelAndLock(TKarteiSessionPtr session);                       // cancels the session's work
    static TKarteiLockedSession TryLock(TKarteiSessionPtr session); // empty if it is busy

    TKarteiLockedSession(TKarteiLockedSession&&) = default;
    TKarteiLockedSession& operator=(TKarteiLockedSession other) {
        FSession.swap(other.FSession);
        return *this;
    }
    ~TKarteiLockedSession();

    explicit operator bool() const { return FSession != nullptr; }
    TKarteiBaseSession& operator*() const { return *FSession; }
    TKarteiBaseSession* operator->() const { return FSession.get(); }
    const TKarteiSessionPtr& Pointer() const { return FSession; }

private:
    friend class TKarteiSessionTable;
    explicit TKarteiLockedSession(TKarteiSessionPtr lockedSession);

    TKarteiSessionPtr FSession;
};

class TKarteiSessionTable {
public:
    TKarteiLockedSession Add(TKarteiSessionPtr newSession); // throws if the table is full
    void Remove(TKarteiBaseSession& lockedSession);

    TKarteiSessionPtr Find(TKarteiPort port, int handle) const;
    std::vector<TKarteiSessionPtr> List(TKarteiPort port) const; // in the order of their handles
    // Calls `work` only if the port has no session, and lets none be added meanwhile.
    void RunIfNoSession(TKarteiPort port, const std::function<void()>& work);

private:
    static constexpr int MaxSessionCount = 4096;
    struct TEntry : TKarteiHandleObject {
        TKarteiSessionPtr Session;
    };

    mutable std::recursive_mutex FSection;
    TKarteiHandleObjects<TEntry> FEntries{MaxSessionCount};
};

} // namespace kartei
