// Which files on the server a client may name. Names are UTF-8. One without a full path lies in the
// folder of the database. A refusal is KARTEI_REMOTENOTAUTH.
//
// Everybody has all rights on "Memory", so from there only an administrator reaches any file.
#pragma once

#include <string>

namespace kartei {

class TKarteiDatabaseManager;
class TKarteiServerSession;

// Of an export or import. An administrator takes any. All others stay in the database's folder, and
// there away from the files of tables, locks, the journal, the configuration and backups.
std::string TextFileFor(const TKarteiServerSession& session, const TKarteiDatabaseManager& database,
                        const std::string& name);

// In any folder, but never one of the engine's own files.
std::string BackupFileFor(const TKarteiServerSession& session,
                          const TKarteiDatabaseManager& database, const std::string& name);
// The same, and one that is there already must be a backup.
std::string NewBackupFileFor(const TKarteiServerSession& session,
                             const TKarteiDatabaseManager& database, const std::string& name);

} // namespace kartei
