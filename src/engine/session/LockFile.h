// The lock file of a data folder, by which all PCs coordinate their access.
//
// Locks are ranges of bytes far behind the end of the file. A reader of a table locks any single
// byte of the table's range, a writer the whole range. The file contains a list of the tables. A
// table's position in the list determines its range, so entries are never moved or removed.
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

    // `directory` ends with "/", and may be empty for the in-memory database.
    TKarteiLockFile(TKarteiEngineManager& engine, std::string directory, bool inMemory,
                    std::string properDatabaseName);

    // Creates the file if missing, and gives it the access rights of the folder's tables. Throws
    // KARTEI_DATABASEFULL if there are more than MaxTableCount tables.
    void Open();
    // True if the file can't be opened for writing. Then this user can only read the folder's
    // tables, and locks have no effect.
    bool ReadOnly() const { return FReadOnly; }

    // Returns the table's number, from 1. Adds the table if it isn't in the file.
    int AddTable(std::string_view tableName);

    bool TryLock(const TKarteiLockRange& range);
    bool Lock(const TKarteiLockRange& range, int timeoutSeconds); // retries until the time-out
    // Locks any single byte of the range, and sets `slot` to it, for Unlock().
    bool LockSlot(const TKarteiLockRange& range, int timeoutSeconds, TKarteiLockRange& slot);
    bool Unlock(const TKarteiLockRange& range);

    // Repeats `attempt` until it returns true or `timeoutSeconds` have passed. Stops at once if
    // the file can't be reached.
    bool TryFor(int timeoutSeconds, const std::function<bool()>& attempt) const;

private:
    void Create();
    void CopyRightsFromTables(bool keepOwnRights);
    void ReadTables();
    void AddTablesFromFile(); // this and the next one need a lock on the list
    void WriteTables();
    int FindTable(std::string_view tableName) const; // 0 if it isn't in the list
    void CheckTableLimit(std::size_t tableCount) const;
    [[noreturn]] void Raise(TKarteiErrorCode errorCode) const;

    TKarteiEngineManager& FEngine;
    const std::string FDirectory;
    const std::string FProperDatabaseName;
    TKarteiEngineFile FFile;
    bool FReadOnly = false;
    std::vector<std::string> FTableNames;
    std::int32_t FUpdateCount = 0; // the file's count when it was last read; never 0 in the file
};

} // namespace kartei
