// Puts a new table in the place of an old one, or in an empty place.
//
// The name stands for the old table or for the new one, never for a mix of both: the data file,
// without which there is no table, leaves first and arrives last. Whatever fails brings the old
// files back. After a crash in the middle both tables are still in the folder, the old one's files
// under their names with "~1" behind, or as a backup.
#pragma once

#include <functional>
#include <string>

namespace kartei {

class TKarteiDatabaseManager;

// A name that no table of the database has, made of the given one.
std::string FreeTableName(const TKarteiDatabaseManager& database, const std::string& tableName);
// The path with "~1" or a higher number behind, so that there is no such file.
std::string FreeFileName(const TKarteiDatabaseManager& database, const std::string& fileName);

// The new table is closed, and may lie on another disk. KARTEI_OSEACCES when anybody has one of
// them open. With keepBackup the old table stays in the folder as a backup and replaces an earlier
// one, else it is deleted. Who has the old table open exclusively closes it in closeOldTable: from
// then on nobody can write into it any more.
void ReplaceTable(TKarteiDatabaseManager& newDatabase, const std::string& newTableName,
                  TKarteiDatabaseManager& database, const std::string& tableName, bool keepBackup,
                  const std::function<void()>& closeOldTable = {});

} // namespace kartei
