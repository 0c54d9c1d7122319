// All sessions of a server by their handles, and the lock of each.
//
// The table locks itself, and only for a moment: nobody waits for a session while holding it. Who
// holds a session may take the configuration or the log, never the other way round.
#pragma once

#include "engine/remote/server/BaseSession.h"
#include "engine/support/HandleObjects.h"

#include <functional>
#include <vector>

namespace kartei {

using TKarteiSessionPtr = std::shared_ptr<TKarteiBaseSession>;

// The right to work with a session. It is empty where the session has been removed meanwhile.
class TKarteiLockedSession {
public:
    static constexpr std::uint32_t LockTimeout = 2000; // milliseconds

    TKarteiLockedSession() = default;
    // These two raise KARTEI_SESSIONLOCK when the time is over.
    static TKarteiLockedSession Lock(TKarteiSessionPtr session,
                                     std::uint32_t timeout = LockTimeout);
    static TKarteiLockedSession Seize(TKarteiSessionPtr session);   // cancels what it is busy with
    static TKarteiLockedSession TryLock(TKarteiSessionPtr session); // also empty while it is busy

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
    TKarteiLockedSession Add(TKarteiSessionPtr newSession); // raises when the table is full
    void Remove(TKarteiBaseSession& lockedSession);

    TKarteiSessionPtr Find(TKarteiPort port, int handle) const;  // null when there is none
    std::vector<TKarteiSessionPtr> List(TKarteiPort port) const; // in the order of their handles
    // Only when the port has no session, and none comes meanwhile.
    void WhileEmpty(TKarteiPort port, const std::function<void()>& work);

private:
    static constexpr int MaxSessionCount = 4096;
    struct TEntry : TKarteiHandleObject {
        TKarteiSessionPtr Session;
    };

    mutable std::recursive_mutex FSection;
    TKarteiHandleObjects<TEntry> FEntries{MaxSessionCount};
};

} // namespace kartei
