// Replaces a table by a new one, or gives a new table its name.
//
// If anything fails, the old files are restored. After a crash, the next user does this with the
// journal.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kartei {

class TKarteiDatabaseManager;

// Returns a unique name for a table that will replace the given one.
std::string UnusedTableName(const std::string& tableName);
// Returns the path with "~" and a unique number behind it.
std::string UnusedFileName(const std::string& fileName);

// The extensions that the old files get.
enum TKarteiBackupKind : bool { bkBackup, bkUpgrade };

// The new table must be closed, and may be on another disk. Its files get the access rights of the
// old table or, if there is none, of another table. Throws KARTEI_OSEACCES if anyone has one of the
// tables open.
// - keepBackup: keeps the old table as a backup, in place of an earlier one.
// - closeOldTable: must close the old table if the caller has it open exclusively.
void ReplaceTable(TKarteiDatabaseManager& newDatabase, const std::string& newTableName,
                  TKarteiDatabaseManager& database, const std::string& tableName, bool keepBackup,
                  const std::function<void()>& closeOldTable = {},
                  TKarteiBackupKind backupKind = bkBackup);

struct TKarteiReplacement {
    std::string TableName;
    std::string NewTableName; // in the same folder
};

// Replaces all tables or none, without backups. The caller must have the write lock of the whole
// database.
void ReplaceTables(TKarteiDatabaseManager& database, const std::vector<TKarteiReplacement>& tables);

} // namespace kartei
