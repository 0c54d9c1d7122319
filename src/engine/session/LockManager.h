// The locks that one opener of a data folder holds there: on its tables, and on all of them at
// once.
//
// A table is read under its read lock and written under its write lock. A transaction keeps the
// transaction locks of its tables from start to end; everybody else takes that lock too before the
// write lock, and so waits for the end. The order is always: transaction, write, record, journal.
// All this is as good between two sessions of one program as between two PCs.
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

    // The result tells that the lock was taken just now, so that others may have changed the table
    // before. Unlocking what isn't held does nothing.
    bool ReadLock(); // not taken under any of the other locks, since they keep writers out as well
    void ReadUnlock();
    // With transLock the transaction lock comes first, unless it is held; the result is about that
    // one. Nobody may ask for it while this manager holds the read lock.
    bool WriteLock(bool transLock);
    void WriteUnlock(bool transUnlock);
    bool TransLock();
    void TransUnlock();

    bool IsLocked() const; // in any of these ways

private:
    friend class TKarteiDatabaseLockManager;

    bool TransLocked() const;
    bool WriteLocked() const;
    TKarteiLockRange TransRange() const;
    TKarteiLockRange WriteRange() const;
    [[noreturn]] void Raise(TKarteiErrorCode errorCode) const;

    TKarteiDatabaseLockManager& FOwner;
    const std::string FTableName;
    const int FTableID;
    // Its own locks; those on the whole database are its owner's.
    bool FReadLocked = false;
    bool FWriteLocked = false;
    bool FTransLocked = false;
    TKarteiLockRange FReadSlot;
};

class TKarteiDatabaseLockManager {
public:
    // Opens the lock file. A database on a server has none here, and is read-only to this class.
    TKarteiDatabaseLockManager(TKarteiEngineManager& engine, const std::string& directory,
                               bool inMemory, std::string properDatabaseName,
                               bool isRemote = false);

    bool ReadOnly() const { return FIsRemote || FLockFile.ReadOnly(); }

    // The manager of the table's locks, always the same one.
    TKarteiTableLockManager& AddTable(const std::string& tableName);

    // For a transaction or a backup of the whole database, and for the moment of writing it.
    void TransLockDatabase();
    void TransUnlockDatabase();
    void TransWriteLockDatabase();
    void TransWriteUnlockDatabase();

    // The write locks of several tables whose transaction locks are held. All or none are taken, so
    // that nobody waits for one while others wait for those already taken.
    void WriteLockTables(const std::vector<TKarteiTableLockManager*>& tables);
    void WriteUnlockTables(const std::vector<TKarteiTableLockManager*>& tables);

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
