/*
 * Resolves a file name sent by a client to a full path, and raises an error naming the database
 * and the user if the session may not use that file. All three public functions first call
 * CheckedFullPath() and then apply their own rules to its result, so the rules see the path after
 * ".." and letter case are resolved. Callers must open the returned path, not the name they passed
 * in.
 */
#include "engine/remote/server/ServerFiles.h"

#include "engine/files/SysFiles.h"
#include "engine/remote/server/ServerManager.h"
#include "engine/remote/server/ServerSession.h"
#include "engine/session/EngineManager.h"
#include "engine/support/text/TextRoutines.h"

#include <filesystem>

namespace kartei {

namespace {

namespace fs = std::filesystem;

void CheckIsAllowed(bool isAllowed, const TKarteiServerSession& session,
                    const TKarteiDatabaseManager& database) {
    if (isAllowed) return;
    RaiseError(KARTEI_REMOTENOTAUTH,
               {.DatabaseName = database.Name(), .UserName = session.UserName()});
}

bool IsAdministrator(const TKarteiServerSession& session) {
    return session.Server().Configuration().CheckForAdministrator(session.UserName());
}

// Returns the full path, in the letter case of an existing file. Throws if the file isn't allowed.
std::string CheckedFullPath(const TKarteiServerSession& session,
                            const TKarteiDatabaseManager& database, const std::string& name) {
    CheckIsAllowed(!database.InMemory() || IsAdministrator(session), session, database);
    // With the folder /data/db, "../x/a.txt" becomes /data/x/a.txt. An absolute name such as
    // /tmp/a.txt replaces the folder, because operator/ drops its left side then.
    const fs::path folder = database.InMemory() ? SysCurrentDir() : database.Directory();
    const std::string full =
        PathAsOnDisk((folder / BackToForwardSlashes(TrimText(name))).lexically_normal().string());
    std::error_code ignored;
    // System calls end a path at a zero byte, so they would use another file than the one checked.
    // A missing file passes, since an export may create it.
    CheckIsAllowed(name.find('\0') == std::string::npos && !fs::is_directory(full, ignored),
                   session, database);
    return full;
}

// Returns true also for the temporary names of the engine's files.
bool MayBeEngineFile(const TKarteiEngineSettings& settings, const std::string& path) {
    const std::string name = FileNameKey(ExtractFileName(path));
    // Windows can open a.dat by such names: "a.dat." on a network share, and "a.dat::$DATA".
    if (name.ends_with('.') || name.find_first_of(":*") != std::string::npos) return true;
    if (name.starts_with(FileNameKey(settings.LockFileName)) || IsTemporaryTableName(name) ||
        IsTemporaryTableName(RemoveFileExtension(name)) || IsConfigFileName(name))
        return true;
    return std::ranges::any_of(TKarteiEngineSettings::Extensions, [&](auto extension) {
        return name.ends_with(FileNameKey(settings.*extension));
    });
}

} // namespace

std::string CheckedTextFile(const TKarteiServerSession& session,
                            const TKarteiDatabaseManager& database, const std::string& name) {
    const std::string file = CheckedFullPath(session, database, name);
    if (IsAdministrator(session)) return file;
    // The folder must match exactly, so files in subfolders are refused too.
    CheckIsAllowed(ExtractFilePath(file) == database.Directory() &&
                       !MayBeEngineFile(database.Engine(), file) && !database.BackupInfo(file),
                   session, database);
    return file;
}

std::string CheckedBackupFile(const TKarteiServerSession& session,
                              const TKarteiDatabaseManager& database, const std::string& name) {
    const std::string file = CheckedFullPath(session, database, name);
    // Unlike in CheckedTextFile(), administrators are not exempt.
    CheckIsAllowed(!MayBeEngineFile(database.Engine(), file), session, database);
    return file;
}

std::string CheckedBackupTarget(const TKarteiServerSession& session,
                                const TKarteiDatabaseManager& database, const std::string& name) {
    const std::string file = CheckedBackupFile(session, database, name);
    std::error_code ignored;
    // symlink_status() doesn't follow links, so a link without a target counts as present.
    // is_regular_file() does follow it, finds nothing and so refuses it.
    const bool isThere = fs::exists(fs::symlink_status(file, ignored));
    CheckIsAllowed(!isThere || (fs::is_regular_file(file, ignored) && database.BackupInfo(file)),
                   session, database);
    return file;
}

} // namespace kartei
