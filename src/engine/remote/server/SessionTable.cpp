/*
 * Keeps the sessions under their handles and controls who may work with one. FSection guards the
 * table and FLock a single session, which a TKarteiLockedSession holds for its lifetime. Find and
 * List return unlocked pointers, so a session may be removed before the caller locks it; FRemoved
 * reveals this after locking.
 */
#include "engine/remote/server/SessionTable.h"

#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

// Milliseconds between two attempts to cancel a session's work. One may not be enough: another
// connection can take the session next and start new work.
const std::uint32_t CancelInterval = 100;

[[noreturn]] void RaiseBusy(const TKarteiBaseSession& session) {
    RaiseError(KARTEI_SESSIONLOCK, {.SessionID = session.Handle()});
}

} // namespace

// Takes over a lock that is already held. If the session was removed while the caller waited,
// releases the lock and stays empty.
TKarteiLockedSession::TKarteiLockedSession(TKarteiSessionPtr lockedSession) {
    if (lockedSession->FRemoved)
        lockedSession->FLock.Release();
    else
        FSession = std::move(lockedSession);
}

TKarteiLockedSession::~TKarteiLockedSession() {
    if (FSession) FSession->FLock.Release();
}

TKarteiLockedSession TKarteiLockedSession::Lock(TKarteiSessionPtr session, std::uint32_t timeout) {
    if (!session) return {};
    if (!session->FLock.WaitFor(timeout)) RaiseBusy(*session);
    return TKarteiLockedSession(std::move(session));
}

// An empty result can mean that the session is missing, busy or removed.
TKarteiLockedSession TKarteiLockedSession::TryLock(TKarteiSessionPtr session) {
    if (!session || !session->FLock.WaitFor(0)) return {};
    return TKarteiLockedSession(std::move(session));
}

TKarteiLockedSession TKarteiLockedSession::CancelAndLock(TKarteiSessionPtr session) {
    if (!session) return {};
    const std::uint32_t start = SysTickCount();
    // Tries without waiting first, so a free session isn't cancelled. A busy one is cancelled at
    // once and again after each wait of 100 ms, until LockTimeout has passed.
    for (std::uint32_t wait = 0; !session->FLock.WaitFor(wait); wait = CancelInterval) {
        if (TickDifference(start, SysTickCount()) >= LockTimeout) RaiseBusy(*session);
        session->CancelProgress();
    }
    return TKarteiLockedSession(std::move(session));
}

// Doesn't wait for the lock: newSession must come with it held. So whoever finds the session in
// the table has to wait until the caller is done.
TKarteiLockedSession TKarteiSessionTable::Add(TKarteiSessionPtr newSession) {
    auto entry = std::make_unique<TEntry>();
    entry->Session = newSession;
    const std::lock_guard lock(FSection);
    newSession->FInfo.SessionID = FEntries.AddObject(std::move(entry)).Handle();
    return TKarteiLockedSession(std::move(newSession));
}

void TKarteiSessionTable::Remove(TKarteiBaseSession& lockedSession) {
    // Set under the session's lock, so that threads still waiting for it get an empty result.
    lockedSession.FRemoved = true;
    const int handle = lockedSession.Handle();
    const std::lock_guard lock(FSection);
    FEntries.RemoveObject(handle);
}

TKarteiSessionPtr TKarteiSessionTable::Find(TKarteiPort port, int handle) const {
    const std::lock_guard lock(FSection);
    const TEntry* entry = FEntries.FindObject(handle);
    return entry && entry->Session->Port() == port ? entry->Session : nullptr;
}

std::vector<TKarteiSessionPtr> TKarteiSessionTable::List(TKarteiPort port) const {
    std::vector<TKarteiSessionPtr> sessions;
    const std::lock_guard lock(FSection);
    int handle = 0;
    while (const TEntry* entry = FEntries.NextObject(handle)) {
        if (entry->Session->Port() == port) sessions.push_back(entry->Session);
    }
    return sessions;
}

// Keeps FSection during the work, so that no session can be added meanwhile. The work mustn't wait
// for a thread that needs the table.
void TKarteiSessionTable::RunIfNoSession(TKarteiPort port, const std::function<void()>& work) {
    const std::lock_guard lock(FSection);
    if (List(port).empty()) work();
}

} // namespace kartei
