// The lock file of a data folder, through which all PCs that work there keep each other out.
//
// Locks are ranges of bytes far behind the end of the file: who only reads a table holds any one
// byte of its range, who writes it holds all of them. The file itself lists the tables, and a
// table's place in the list says where its ranges lie. So an entry is never moved or removed.
#pragma once

#include "engine/files/EngineFile.h"
#include "engine/support/errors/EngineError.h"

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiEngineManager;

struct TKarteiLockRange {
    std::int64_t Offset = 0;
    std::int64_t Length = 0;
};

class TKarteiLockFile {
public:
    static constexpr int MaxTableCount = 4096;

    // The directory ends with "/"; that of the in-memory database may be empty.
    TKarteiLockFile(TKarteiEngineManager& engine, std::string directory, bool inMemory,
                    std::string properDatabaseName);

    // Creates a missing one. Whoever may write the folder's tables gets the right to write it.
    // KARTEI_DATABASEFULL when the folder has more tables than places.
    void Open();
    // It can't be opened for writing, and so nobody here may write to the folder. Every lock is
    // granted then.
    bool ReadOnly() const { return FReadOnly; }

    // The number of the table, from 1. A new table gets the next one.
    int AddTable(std::string_view tableName);

    bool TryLock(const TKarteiLockRange& range);
    bool Lock(const TKarteiLockRange& range, int timeout); // tries for so many seconds
    // Any one byte of the range, which is then what to unlock.
    bool LockSlot(const TKarteiLockRange& range, int timeout, TKarteiLockRange& slot);
    bool Unlock(const TKarteiLockRange& range);

    // Repeats the attempt until it succeeds or so many seconds have passed, but not when the file
    // can't be reached.
    bool TryFor(int timeout, const std::function<bool()>& attempt) const;

private:
    void Create();
    void TakeRightsOfTables(bool keepOwn);
    void ReadTables();
    void LoadTables(); // both under a lock on the list
    void WriteTables();
    int FindTable(std::string_view tableName) const; // 0: it has none
    void CheckTableLimit(std::size_t tableCount) const;
    [[noreturn]] void Raise(TKarteiErrorCode errorCode) const;

    TKarteiEngineManager& FEngine;
    const std::string FDirectory;
    const std::string FProperDatabaseName;
    TKarteiEngineFile FFile;
    bool FReadOnly = false;
    std::vector<std::string> FTableNames;
    std::int32_t FUpdateCount = 0; // of the file when it was read last; 0 never stands there
};

} // namespace kartei
