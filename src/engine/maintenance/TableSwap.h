// Puts a new table in the place of an old one, or in an empty place.
//
// The name stands for the old table or for the new one, never for a mix of both: the data file,
// without which there is no table, leaves first and arrives last. Whatever fails brings the old
// files back, and after a crash whoever comes next does: the renamings go through the journal.
#pragma once

#include <functional>
#include <string>
#include <vector>

namespace kartei {

class TKarteiDatabaseManager;

// A name for a table that is to take the given one's place. Nobody else gets the same.
std::string FreeTableName(const std::string& tableName);
// The path with "~" and a number behind. Nobody else gets the same.
std::string FreeFileName(const std::string& fileName);

// Which extensions the old files get.
enum TKarteiBackupKind : bool { bkBackup, bkUpgrade };

// The new table is closed, and may lie on another disk. KARTEI_OSEACCES when anybody has one of
// them open. With keepBackup the old table stays in the folder as a backup and replaces an earlier
// one, else it is deleted. Who has the old table open exclusively closes it in closeOldTable: from
// then on nobody can write into it any more. The new files get the rights of the old ones, or of
// the folder's other tables.
void ReplaceTable(TKarteiDatabaseManager& newDatabase, const std::string& newTableName,
                  TKarteiDatabaseManager& database, const std::string& tableName, bool keepBackup,
                  const std::function<void()>& closeOldTable = {},
                  TKarteiBackupKind backupKind = bkBackup);

struct TKarteiReplacement {
    std::string TableName;
    std::string NewTableName; // in the same folder
};

// All of them or none, without backups. The caller holds the write lock of the whole database.
void ReplaceTables(TKarteiDatabaseManager& database, const std::vector<TKarteiReplacement>& tables);

} // namespace kartei
