// The remote side of the operations of cursors and databases that name a file. It lies on the
// server, which says where it may (server/ServerFiles.h).
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/support/RequestCodes.h"

namespace kartei {

// REQUEST_IMPORTTABLE or REQUEST_EXPORTTABLE. A server doesn't tell how many records, so it gives
// 0.
int TransferRemoteTable(TKarteiCursor& cursor, TKarteiRequestCode code, const std::string& fileName,
                        const std::vector<int>& fields, const TKarteiTextFormat& format);

bool RemoteBackup(TKarteiDatabaseManager& database, const std::string& backupName,
                  const std::string& description, int compression,
                  const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events);
std::optional<TKarteiBackupInfo> RemoteBackupInfo(const TKarteiDatabaseManager& database,
                                                  const std::string& backupName);
bool RemoteRestore(TKarteiDatabaseManager& database, const std::string& backupName,
                   const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events);

} // namespace kartei
