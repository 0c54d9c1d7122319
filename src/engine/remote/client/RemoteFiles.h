// Import, export, backup and restore in a remote session. File names are those of the server (see
// server/ServerFiles.h).
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/support/RequestCodes.h"

namespace kartei {

// Imports or exports a table on the server: `code` is REQUEST_IMPORTTABLE or REQUEST_EXPORTTABLE.
void ImportOrExportOnServer(TKarteiCursor& cursor, TKarteiRequestCode code,
                            const std::string& fileName, const std::vector<int>& fields,
                            const TKarteiTextFormat& format);

bool RemoteBackup(TKarteiDatabaseManager& database, const std::string& backupName,
                  const std::string& description, int compression,
                  const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events);
std::optional<TKarteiBackupInfo> RemoteBackupInfo(const TKarteiDatabaseManager& database,
                                                  const std::string& backupName);
bool RemoteRestore(TKarteiDatabaseManager& database, const std::string& backupName,
                   const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events);

} // namespace kartei
