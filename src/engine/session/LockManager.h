// The locks that one user of a data folder holds there: on single tables, and on all tables at
// once.
//
// Reading a table needs its read lock, writing its write lock. A transaction holds the transaction
// locks of its tables from start to end. All other writers take the transaction lock before the
// write lock, and so wait for the transaction. The order is always: transaction, write, record,
// journal.
#pragma once

#include "engine/session/LockFile.h"

#include <memory>
#include <string>
#include <vector>

namespace kartei {

class TKarteiDatabaseLockManager;

class TKarteiTableLockManager {
public:
    TKarteiTableLockManager(TKarteiDatabaseLockManager& owner, std::string tableName, int tableID);

    int TableID() const { return FTableID; } // transactions lock their tables in this order
    const std::string& TableName() const { return FTableName; }

    // Lock functions return whether other users may have changed the table since the last lock.
    // Unlock functions do nothing if the lock isn't held.
    bool ReadLock(); // does nothing if this user already has a lock, since each keeps out writers
    void ReadUnlock();
    // Takes the write lock and, with transLock, the transaction lock too. Call ReadUnlock() first.
    // Returns false if this user already holds the write lock.
    bool WriteLock(bool transLock);
    void WriteUnlock(bool transUnlock);
    bool TransLock();
    void TransUnlock();

    bool IsLocked() const; // by any of these locks

private:
    friend class TKarteiDatabaseLockManager;

    bool TransLocked() const;
    bool WriteLocked() const;
    TKarteiLockRange RangeOfTransLock() const;
    TKarteiLockRange RangeOfWriteLock() const;
    [[noreturn]] void Raise(TKarteiErrorCode errorCode) const;

    TKarteiDatabaseLockManager& FOwner;
    const std::string FTableName;
    const int FTableID;
    // Locks on this table only. FOwner has the locks on the whole database.
    bool FReadLocked = false;
    bool FWriteLocked = false;
    bool FTransLocked = false;
    TKarteiLockRange FReadSlot;
};

class TKarteiDatabaseLockManager {
public:
    // Opens the lock file. If isRemote is set, only the server has a lock file, and ReadOnly()
    // returns true.
    TKarteiDatabaseLockManager(TKarteiEngineManager& engine, const std::string& directory,
                               bool inMemory, std::string properDatabaseName,
                               bool isRemote = false);

    bool ReadOnly() const { return FIsRemote || FLockFile.ReadOnly(); }

    // Returns the table's lock manager, and creates it if needed.
    TKarteiTableLockManager& AddTable(const std::string& tableName);

    // A transaction or a backup holds the transaction lock from start to end, and the write lock
    // only while it writes.
    void TransLockDatabase();
    void TransUnlockDatabase();
    void TransWriteLockDatabase();
    void TransWriteUnlockDatabase();

    // Takes the write locks of all these tables or none, so that other users aren't blocked while
    // this one waits. The transaction locks of the tables must be held.
    void AcquireWriteLocks(const std::vector<TKarteiTableLockManager*>& tables);
    void ReleaseWriteLocks(const std::vector<TKarteiTableLockManager*>& tables);

    void LockJournal();
    bool TryLockJournal();
    void UnlockJournal();

private:
    friend class TKarteiTableLockManager;

    [[noreturn]] void Raise(TKarteiErrorCode errorCode, const std::string& tableName = {}) const;

    TKarteiEngineManager& FEngine;
    const std::string FProperDatabaseName;
    const bool FIsRemote;
    TKarteiLockFile FLockFile;
    std::vector<std::unique_ptr<TKarteiTableLockManager>> FTableLockManagers;
    bool FTransLocked = false;
    bool FWriteLocked = false;
};

} // namespace kartei
