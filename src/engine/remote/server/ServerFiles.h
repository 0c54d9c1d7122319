// Checks which files on the server a client may use, and returns their full paths. Names are UTF-8.
// Relative names refer to the database's folder. Throws KARTEI_REMOTENOTAUTH if the file isn't
// allowed.
//
// In the database "Memory" every user has all rights, so there only administrators may use files.
#pragma once

#include <string>

namespace kartei {

class TKarteiDatabaseManager;
class TKarteiServerSession;

// For an export or import. Administrators may use any file. Other users may use the database's
// folder, except the files of tables, locks, the journal, the configuration and backups.
std::string TextFileFor(const TKarteiServerSession& session, const TKarteiDatabaseManager& database,
                        const std::string& name);

// Allows any folder, but none of the engine's own files.
std::string BackupFileFor(const TKarteiServerSession& session,
                          const TKarteiDatabaseManager& database, const std::string& name);
// Like BackupFileFor(), but an existing file must be a backup.
std::string NewBackupFileFor(const TKarteiServerSession& session,
                             const TKarteiDatabaseManager& database, const std::string& name);

} // namespace kartei
