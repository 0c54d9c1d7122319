// Checks which files on the server a client may use, and returns their full paths. Names are UTF-8,
// and relative to the database's folder. Throws KARTEI_REMOTENOTAUTH if a file isn't allowed.
//
// For the in-memory database, only administrators may use files, since every user has all rights on
// this database.
#pragma once

#include <string>

namespace kartei {

class TKarteiDatabaseManager;
class TKarteiServerSession;

// Returns the full path of a text file for an export or import. Administrators may use any file.
// Other users may use the files in the database's folder, except the engine's own.
std::string CheckedTextFile(const TKarteiServerSession& session,
                            const TKarteiDatabaseManager& database, const std::string& name);

// Returns the path of a backup file in any folder. Throws for the engine's own files.
std::string CheckedBackupFile(const TKarteiServerSession& session,
                              const TKarteiDatabaseManager& database, const std::string& name);
// Like CheckedBackupFile(), but for writing: an existing file must be a backup, so that no other
// file is overwritten.
std::string CheckedBackupTarget(const TKarteiServerSession& session,
                                const TKarteiDatabaseManager& database, const std::string& name);

} // namespace kartei
