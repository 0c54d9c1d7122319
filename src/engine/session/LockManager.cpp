/*
 * Turns locks on tables and on the whole database into locked byte ranges of the folder's lock
 * file, and keeps flags for the table and database locks that this user holds. A table's number,
 * which the lock file assigns, determines its bytes. The table functions check the table's own
 * flags and those of its owner, so a lock on the whole database makes the same lock on a single
 * table unnecessary. A flag is set only after the file lock has succeeded and is cleared before
 * unlocking, so it never claims a lock that may be lost.
 */
#include "engine/session/LockManager.h"

#include "engine/session/EngineManager.h"

#include <algorithm>
#include <cassert>
#include <utility>

namespace kartei {

namespace {

// Table n uses the byte n places before TransLockByte(), so this range has the bytes of the tables
// 1 to TransLockRange(). If these values were 1000 and 10, table 1 would use byte 999, table 10
// byte 990, and this range would go from 990 to 999.
const TKarteiLockRange DatabaseTransRange = {TKarteiEngineManager::TransLockByte() -
                                                 TKarteiEngineManager::TransLockRange(),
                                             TKarteiEngineManager::TransLockRange()};
const TKarteiLockRange DatabaseWriteRange = {TKarteiEngineManager::TransWriteLockByte() -
                                                 TKarteiEngineManager::TransWriteLockRange(),
                                             TKarteiEngineManager::TransWriteLockRange()};
const TKarteiLockRange JournalRange = {TKarteiEngineManager::JournalLockByte() - 1, 1};
// With more table numbers than bytes, the last tables would lock bytes outside DatabaseTransRange,
// and a transaction lock on the database wouldn't keep out their writers.
static_assert(TKarteiEngineManager::TransLockRange() == TKarteiLockFile::MaxTableCount);

} // namespace

// TKarteiTableLockManager

TKarteiTableLockManager::TKarteiTableLockManager(TKarteiDatabaseLockManager& owner,
                                                 std::string tableName, int tableID)
    : FOwner(owner), FTableName(std::move(tableName)), FTableID(tableID) {}

TKarteiLockRange TKarteiTableLockManager::RangeOfTransLock() const {
    return {TKarteiEngineManager::TransLockByte() - FTableID, 1};
}

// The tables have adjacent blocks that don't overlap. If WriteLockByte() were 1000 and
// WriteLockRange() 10, table 1 would have the bytes 990 to 999, and table 2 those from 980 to 989.
// A reader locks a slot in the block, but a writer locks the whole block and so has to wait for
// the readers.
TKarteiLockRange TKarteiTableLockManager::RangeOfWriteLock() const {
    return {TKarteiEngineManager::WriteLockByte() -
                FTableID * TKarteiEngineManager::WriteLockRange(),
            TKarteiEngineManager::WriteLockRange()};
}

bool TKarteiTableLockManager::TransLocked() const {
    return FTransLocked || FOwner.FTransLocked;
}

bool TKarteiTableLockManager::WriteLocked() const {
    return FWriteLocked || FOwner.FWriteLocked;
}

bool TKarteiTableLockManager::IsLocked() const {
    return FReadLocked || WriteLocked() || TransLocked();
}

bool TKarteiTableLockManager::ReadLock() {
    if (IsLocked()) return false;
    // FReadSlot receives the slot that was locked. ReadUnlock() needs it, since the slot can't be
    // derived from the table's number.
    if (!FOwner.FLockFile.LockSlot(RangeOfWriteLock(), FOwner.FEngine.ReadLockTimeout, FReadSlot))
        Raise(KARTEI_READLOCK);
    return FReadLocked = true;
}

// If unlocking fails, the lock is lost anyway, so it doesn't count as held any more.
void TKarteiTableLockManager::ReadUnlock() {
    if (!FReadLocked) return;
    FReadLocked = false;
    if (!FOwner.FLockFile.Unlock(FReadSlot)) Raise(KARTEI_READUNLOCK);
}

bool TKarteiTableLockManager::WriteLock(bool transLock) {
    if (WriteLocked()) return false;
    // Fail at once: our own read lock would block the write lock until the timeout.
    assert(!FReadLocked);
    if (FReadLocked) Raise(KARTEI_WRITELOCK);

    const int timeout = FOwner.FEngine.WriteLockTimeout;
    // A transaction lock that this user already has, on the table or on the database, is neither
    // taken again nor released if the write lock fails.
    const bool takesTransLock = transLock && !TransLocked();
    if (takesTransLock && !FOwner.FLockFile.Lock(RangeOfTransLock(), timeout))
        Raise(KARTEI_WRITELOCK);
    if (!FOwner.FLockFile.Lock(RangeOfWriteLock(), timeout)) {
        if (takesTransLock) FOwner.FLockFile.Unlock(RangeOfTransLock());
        Raise(KARTEI_WRITELOCK);
    }
    // The flags change only after all locks are taken, so an error leaves them as they were. The
    // |= keeps the flag of a transaction lock that was taken earlier.
    FTransLocked |= takesTransLock;
    FWriteLocked = true;
    return takesTransLock;
}

void TKarteiTableLockManager::WriteUnlock(bool transUnlock) {
    if (!FWriteLocked) return;
    FWriteLocked = false;
    bool unlocked = FOwner.FLockFile.Unlock(RangeOfWriteLock());
    // FTransLocked doesn't tell whether WriteLock() or TransLock() took the lock, so transUnlock
    // releases it in both cases. A transaction lock on the whole database stays.
    if (transUnlock && FTransLocked) {
        FTransLocked = false;
        // Unlock() must be the first operand. Otherwise, it would be skipped if the write lock
        // couldn't be released.
        unlocked = FOwner.FLockFile.Unlock(RangeOfTransLock()) && unlocked;
    }
    if (!unlocked) Raise(KARTEI_WRITEUNLOCK);
}

bool TKarteiTableLockManager::TransLock() {
    if (TransLocked()) return false;
    assert(!FReadLocked);
    if (!FOwner.FLockFile.Lock(RangeOfTransLock(), FOwner.FEngine.TransLockTimeout))
        Raise(KARTEI_TRANSLOCK);
    return FTransLocked = true;
}

void TKarteiTableLockManager::TransUnlock() {
    if (!FTransLocked) return;
    FTransLocked = false;
    if (!FOwner.FLockFile.Unlock(RangeOfTransLock())) Raise(KARTEI_TRANSUNLOCK);
}

void TKarteiTableLockManager::Raise(TKarteiErrorCode errorCode) const {
    FOwner.Raise(errorCode, FTableName);
}

// TKarteiDatabaseLockManager

TKarteiDatabaseLockManager::TKarteiDatabaseLockManager(TKarteiEngineManager& engine,
                                                       const std::string& directory, bool inMemory,
                                                       std::string properDatabaseName,
                                                       bool isRemote)
    : FEngine(engine),
      FProperDatabaseName(std::move(properDatabaseName)),
      FIsRemote(isRemote),
      FLockFile(engine, directory, inMemory, FProperDatabaseName) {
    if (!isRemote) FLockFile.Open();
}

// Table numbers start at 1, so table 3 is at index 2. If it is the first one added, the indexes 0
// and 1 stay null until their tables are added. The vector stores pointers, so references returned
// earlier stay valid when it grows.
TKarteiTableLockManager& TKarteiDatabaseLockManager::AddTable(const std::string& tableName) {
    const int number = FLockFile.AddTable(tableName);
    if (FTableLockManagers.size() < static_cast<std::size_t>(number))
        FTableLockManagers.resize(number);
    std::unique_ptr<TKarteiTableLockManager>& table = FTableLockManagers[number - 1];
    if (!table) table = std::make_unique<TKarteiTableLockManager>(*this, tableName, number);
    return *table;
}

void TKarteiDatabaseLockManager::TransLockDatabase() {
    if (!FLockFile.Lock(DatabaseTransRange, FEngine.TransLockTimeout)) Raise(KARTEI_TRANSLOCK);
    FTransLocked = true;
}

void TKarteiDatabaseLockManager::TransUnlockDatabase() {
    if (!FTransLocked) return;
    FTransLocked = false;
    if (!FLockFile.Unlock(DatabaseTransRange)) Raise(KARTEI_TRANSUNLOCK);
}

void TKarteiDatabaseLockManager::TransWriteLockDatabase() {
    assert(std::none_of(FTableLockManagers.begin(), FTableLockManagers.end(),
                        [](const auto& table) { return table && table->FReadLocked; }));
    if (!FLockFile.Lock(DatabaseWriteRange, FEngine.WriteLockTimeout)) Raise(KARTEI_TRANSLOCK);
    FWriteLocked = true;
}

void TKarteiDatabaseLockManager::TransWriteUnlockDatabase() {
    if (!FWriteLocked) return;
    FWriteLocked = false;
    if (!FLockFile.Unlock(DatabaseWriteRange)) Raise(KARTEI_TRANSUNLOCK);
}

void TKarteiDatabaseLockManager::AcquireWriteLocks(
    const std::vector<TKarteiTableLockManager*>& tables) {
    if (tables.empty()) return;
    std::size_t locked = 0;
    // Each attempt starts again with the first table. If the third of four tables is locked by
    // another user, `locked` is 2, and the tables at the indexes 1 and 0 are unlocked again before
    // the attempt fails.
    const auto lockAll = [&] {
        for (locked = 0; locked < tables.size(); ++locked) {
            assert(!tables[locked]->FReadLocked);
            if (!FLockFile.TryLock(tables[locked]->RangeOfWriteLock())) break;
        }
        if (locked == tables.size()) return true;
        for (std::size_t i = locked; i-- > 0;) FLockFile.Unlock(tables[i]->RangeOfWriteLock());
        return false;
    };
    // `locked` is declared outside the lambda, so that it still has the index of the table that
    // stopped the last attempt.
    if (!FLockFile.TryFor(FEngine.WriteLockTimeout, lockAll))
        tables[locked]->Raise(KARTEI_WRITELOCK);
    for (TKarteiTableLockManager* table : tables) table->FWriteLocked = true;
}

void TKarteiDatabaseLockManager::ReleaseWriteLocks(
    const std::vector<TKarteiTableLockManager*>& tables) {
    bool unlocked = true;
    for (auto table = tables.rbegin(); table != tables.rend(); ++table) {
        // Clears the flag and tests its old value in one step, so tables without a write lock and
        // repeated entries are skipped.
        if (!std::exchange((*table)->FWriteLocked, false)) continue;
        unlocked = FLockFile.Unlock((*table)->RangeOfWriteLock()) && unlocked;
    }
    if (!unlocked) Raise(KARTEI_WRITEUNLOCK);
}

// No flag records the journal lock, so the caller must pair these calls. UnlockJournal() doesn't
// check whether the lock is held.
void TKarteiDatabaseLockManager::LockJournal() {
    if (!FLockFile.Lock(JournalRange, FEngine.WriteLockTimeout)) Raise(KARTEI_LOCKWRITELOCK);
}

bool TKarteiDatabaseLockManager::TryLockJournal() {
    return FLockFile.TryLock(JournalRange);
}

void TKarteiDatabaseLockManager::UnlockJournal() {
    if (!FLockFile.Unlock(JournalRange)) Raise(KARTEI_LOCKWRITEUNLOCK);
}

void TKarteiDatabaseLockManager::Raise(TKarteiErrorCode errorCode,
                                       const std::string& tableName) const {
    RaiseError(errorCode, {.TableName = tableName, .DatabaseName = FProperDatabaseName});
}

} // namespace kartei
