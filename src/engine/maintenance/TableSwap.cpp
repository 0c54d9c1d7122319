/*
 * Puts the finished files of a table under the name of another one and clears away what was there.
 * The work runs in a fixed order: the new files are brought into the target folder if needed,
 * given access rights and flushed, and after that the journal renames old and new files as one
 * operation. The old files first move to unused names, or become the backup, and what was set
 * aside is deleted once the renaming has succeeded. ReplaceTable takes the write lock of its one
 * table, while ReplaceTables relies on a lock of its caller and renames several tables together.
 */
#include "engine/maintenance/TableSwap.h"

#include "base/Text.h"
#include "engine/files/FlushTogether.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/threads/LockWaitEnd.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <list>
#include <optional>
#include <utility>
#include <vector>

namespace kartei {

namespace {

using TFileNames = std::array<std::string, 3>; // of the data, index and BLOB file

// Builds the paths without checking that the files exist. Position 0 is the data file, which the
// code below expects to exist for a new table, while the index and BLOB files may be absent.
TFileNames TableFilePaths(const TKarteiDatabaseManager& database, const std::string& tableName,
                          const TFileNames& extensions) {
    TFileNames names;
    for (std::size_t i = 0; i < names.size(); i++)
        names[i] = database.Directory() + AnsiToUtf8(tableName) + extensions[i];
    return names;
}

TFileNames TableFilePaths(const TKarteiDatabaseManager& database, const std::string& tableName) {
    const TKarteiEngineSettings& settings = database.Engine();
    return TableFilePaths(
        database, tableName,
        {settings.DataExtension, settings.IndexExtension, settings.BlobExtension});
}

TFileNames BackupFilePaths(const TKarteiDatabaseManager& database, const std::string& tableName,
                           TKarteiBackupKind kind) {
    const TKarteiEngineSettings& settings = database.Engine();
    if (kind == bkUpgrade)
        return TableFilePaths(database, tableName,
                              {settings.DataUpgradeExtension, settings.IndexUpgradeExtension,
                               settings.BlobUpgradeExtension});
    return TableFilePaths(database, tableName,
                          {settings.DataBackupExtension, settings.IndexBackupExtension,
                           settings.BlobBackupExtension});
}

bool Exists(const TKarteiDatabaseManager& database, const std::string& fileName) {
    return database.Engine().Files.FileExists(fileName, database.InMemory());
}

// Ignores errors: remaining files do no harm, since no table has these names.
void Delete(const TKarteiDatabaseManager& database, const TFileNames& names) {
    for (const std::string& name : names)
        database.Engine().Files.DeleteFile(name, database.InMemory());
}

// Closes a table that the engine keeps open although nobody uses it.
void CloseIdleTable(TKarteiDatabaseManager& database, const std::string& tableName) {
    if (!database.TableExists(tableName, true)) return;
    // CloseTable needs the table's manager, and opening the table is the way to get it.
    TKarteiTableManager& table = database.OpenTable(tableName, {.SystemOpen = true});
    database.CloseTable(table, true, true);
}

// Retries while a file is in use: virus scanners and backup programs briefly open new files.
void RepeatWhileInUse(const TKarteiSessionManager& session, const std::function<void()>& attempt) {
    const std::chrono::milliseconds pause(session.LockWait);
    const auto start = std::chrono::steady_clock::now();
    // With LockRetries = 3, the attempt runs up to four times: once, and again after each of three
    // pauses. Other errors than KARTEI_OSEACCES are passed on at once, and so is the current one
    // if Sleep returns false.
    for (int retries = session.LockRetries;; retries--) {
        try {
            return attempt();
        } catch (const EKarteiEngineError& e) {
            if (e.ErrorCode != KARTEI_OSEACCES || retries <= 0 ||
                !TKarteiLockWaitCanceller::Sleep(pause, start))
                throw;
        }
    }
}

// Returns at most one file, whose access rights the new table gets.
std::vector<std::string> RightsModelFiles(const TKarteiDatabaseManager& database,
                                          const TFileNames& oldFiles) {
    if (Exists(database, oldFiles[0])) return {oldFiles[0]};
    std::vector<std::string> tables =
        ListFilePaths(database.Directory() + "*" + database.Engine().DataExtension);
    // A temporary table is no model for access rights. The copy that ReplaceTable makes has a name
    // from TemporaryTableName and lies in this same folder.
    std::erase_if(tables, [](const std::string& path) {
        return IsTemporaryTableName(ExtractFileBaseName(path));
    });
    tables.resize(std::min<std::size_t>(tables.size(), 1)); // each file takes time
    return tables;
}

// Without an old data file, nothing is lost if the new files don't reach the disk, so the
// session's setting decides. Ask before the renaming, because afterwards the old name belongs to
// the new file.
bool NewFilesNeedFlush(const TKarteiDatabaseManager& database, const TFileNames& oldFiles) {
    return database.Session().ForceBufferFlush || Exists(database, oldFiles[0]);
}

void Flush(const TKarteiDatabaseManager& database, const TFileNames& files) {
    // A list, since the pointers in the other container must stay valid while files are added.
    std::list<TKarteiEngineFile> open;
    std::vector<TKarteiEngineFile*> all;
    for (const std::string& fileName : files) {
        // The data file isn't skipped if it is missing, unlike the other two, which a table may
        // lack.
        if (fileName != files[0] && !Exists(database, fileName)) continue;
        TKarteiEngineFile& file = open.emplace_back(database.Engine().Files);
        file.FileName = fileName;
        file.InMemory = database.InMemory();
        file.OpenFile();
        all.push_back(&file);
    }
    FlushTogether(all);
}

void CopyFile(const TKarteiDatabaseManager& from, const std::string& name,
              const TKarteiDatabaseManager& to, const std::string& newName) {
    TKarteiEngineFile source(from.Engine().Files);
    source.FileName = name;
    source.InMemory = from.InMemory();
    source.Exclusive = true;
    source.OpenFile();
    TKarteiEngineFile copy(to.Engine().Files);
    copy.FileName = newName;
    copy.InMemory = to.InMemory();
    copy.CreateFile();
    source.CopyTo(copy, 0);
    // A copy of the wrong size must not replace a table. The error leaves the copy behind, and the
    // guard in ReplaceTable deletes it.
    if (copy.GetSize() != source.GetSize())
        RaiseError(KARTEI_WRITEERR, {.TableName = copy.ProperFileName()});
}

// Call this before the new files get their final names.
void CopyRightsAndFlush(const TKarteiDatabaseManager& database, const TFileNames& newFiles,
                        const TFileNames& oldFiles) {
    // RightsModelFiles looks for the old data file. After the renaming, it would find the new file
    // under that name and take it as its own model.
    const auto models =
        database.InMemory() ? std::vector<std::string>() : RightsModelFiles(database, oldFiles);
    for (std::size_t i = 0; i < newFiles.size(); i++) {
        if (i == 0 || Exists(database, newFiles[i]))
            SysCopyMergedRights(newFiles[i], models, false);
    }
    if (NewFilesNeedFlush(database, oldFiles)) Flush(database, newFiles);
}

// The renamings of one table.
struct TSwap {
    // Without backups, the old files themselves are set aside, so their temporary names derive
    // from the old names.
    TSwap(const TFileNames& newFiles, const TFileNames& oldFiles)
        : NewFiles(newFiles), OldFiles(oldFiles) {
        std::ranges::transform(OldFiles, SetAside.begin(), UnusedFileName);
    }
    // With backups, the files to delete are those of the earlier backup, so the names for setting
    // aside now derive from the backup names.
    void SetBackupNames(const TFileNames& backups) {
        Backups = backups;
        std::ranges::transform(backups, SetAside.begin(), UnusedFileName);
    }

    // Frees the final names, so these renamings must come before those of AddNewFileRenames. Take
    // a data file D and its backup name B: without backups, D becomes D~1. With backups, B first
    // becomes B~1, which makes room for D to become B.
    void AddOldFileRenames(TKarteiRenames& renames) const {
        for (int i = 0; i < 3; i++) renames.Add(Backups.value_or(OldFiles)[i], SetAside[i]);
        for (int i = 0; i < 3 && Backups; i++) renames.Add(OldFiles[i], (*Backups)[i]);
    }
    // The data file comes last, so a data file under the final name means that the index and BLOB
    // files were renamed before it.
    void AddNewFileRenames(TKarteiRenames& renames) const {
        for (int i = 2; i >= 0; i--) renames.Add(NewFiles[i], OldFiles[i]);
    }

    TFileNames NewFiles;
    // These are also the names that the new files get, whether or not an old table exists.
    TFileNames OldFiles;
    TFileNames SetAside; // files to be deleted afterwards
    std::optional<TFileNames> Backups;
};

// Renames all old files, then all new files. The last table is the first to lose its data file, and
// the last to get the new one. So if the last table has no data file after a crash, the renaming is
// incomplete.
void SwapFiles(TKarteiDatabaseManager& database, const std::vector<TSwap>& swaps,
               const std::string& nameInErrors) {
    const TKarteiErrorNames names = {.TableName = nameInErrors,
                                     .DatabaseName = database.ProperDatabaseName()};
    const auto plan = [&](TKarteiRenames& renames) {
        // For the tables X and Y, the order is: old files of Y, old files of X, new files of X,
        // new files of Y.
        for (auto swap = swaps.rbegin(); swap != swaps.rend(); ++swap) {
            // Without this check, the old table would be moved away with nothing to take its
            // place.
            if (!Exists(database, swap->NewFiles[0])) RaiseError(KARTEI_OSENOENT, names);
            swap->AddOldFileRenames(renames);
        }
        for (const TSwap& swap : swaps) swap.AddNewFileRenames(renames);
    };
    // Determined before any renaming, while the old names still tell whether there was a table.
    // One table that needs the flush is enough to flush the renaming of them all.
    const bool flush = std::ranges::any_of(
        swaps, [&](const TSwap& swap) { return NewFilesNeedFlush(database, swap.OldFiles); });
    RepeatWhileInUse(database.Session(), [&] { database.Journal().Rename(flush, names, plan); });
}

} // namespace

std::string UnusedTableName(const std::string& tableName) {
    return TemporaryTableName(tableName, MaxNameLength);
}

std::string UnusedFileName(const std::string& fileName) {
    return fileName + "~" + RandomDigits();
}

void ReplaceTable(TKarteiDatabaseManager& newDatabase, const std::string& newTableName,
                  TKarteiDatabaseManager& database, const std::string& tableName, bool keepBackup,
                  const std::function<void()>& closeOldTable, TKarteiBackupKind backupKind) {
    database.CheckNotReadOnly(tableName);

    // Copy files from another folder before changing the old table: copying can take long, and the
    // disk may be full.
    const TFileNames sourceFiles = TableFilePaths(newDatabase, newTableName);
    // Renaming is enough only within one folder of the same kind of storage. Otherwise, the files
    // must be copied.
    const bool isElsewhere =
        newDatabase.InMemory() != database.InMemory() ||
        FileNameKey(newDatabase.Directory()) != FileNameKey(database.Directory());
    const TFileNames newFiles =
        isElsewhere ? TableFilePaths(database, UnusedTableName(tableName)) : sourceFiles;
    // Set up before the first copy, so that a failure halfway also removes the files copied so
    // far. New files that already were in this folder are kept if anything fails.
    TKarteiScopeGuard deleteCopies([&] {
        if (isElsewhere) Delete(database, newFiles);
    });
    const TFileNames oldFiles = TableFilePaths(database, tableName);
    for (std::size_t i = 0; isElsewhere && i < newFiles.size(); i++)
        if (i == 0 || Exists(newDatabase, sourceFiles[i]))
            CopyFile(newDatabase, sourceFiles[i], database, newFiles[i]);
    CopyRightsAndFlush(database, newFiles, oldFiles);

    // From now on, no change to the old table can get lost. New users wait for this lock. If anyone
    // still has the table open, the renaming below fails.
    TKarteiTableLockManager& locks = database.LockManager().AddTable(tableName);
    locks.WriteLock(true);
    // If an exception occurs, this guard runs before deleteCopies, since guards are destroyed in
    // reverse order.
    TKarteiScopeGuard unlock([&] { locks.WriteUnlock(true); });
    // The caller gives up its exclusive access only now that the lock is held, so nobody can get
    // in between.
    if (closeOldTable) closeOldTable();
    CloseIdleTable(database, tableName);

    TSwap swap(newFiles, oldFiles);
    if (keepBackup) swap.SetBackupNames(BackupFilePaths(database, tableName, backupKind));
    SwapFiles(database, {swap}, tableName);
    // The copies now are the table, and their temporary names are no longer in use.
    deleteCopies.Dismiss();
    // Deleting the remaining files doesn't concern users of the table, so they needn't wait for
    // it.
    unlock.Run();
    Delete(database, swap.SetAside);
    // The source stays until the swap has succeeded, so that a failure doesn't cost the caller the
    // new table.
    if (isElsewhere) Delete(newDatabase, sourceFiles);
}

void ReplaceTables(TKarteiDatabaseManager& database,
                   const std::vector<TKarteiReplacement>& tables) {
    if (tables.empty()) return;
    std::vector<TSwap> swaps;
    std::string names;
    for (const auto& [name, newName] : tables) {
        database.CheckNotReadOnly(name);
        // This reference is valid only until the next emplace_back, which may move the elements.
        const TSwap& swap =
            swaps.emplace_back(TableFilePaths(database, newName), TableFilePaths(database, name));
        // Done for each table before the first renaming, so an error here leaves the old tables
        // under their names.
        CopyRightsAndFlush(database, swap.NewFiles, swap.OldFiles);
        CloseIdleTable(database, name);
        names += (names.empty() ? "" : ", ") + name;
    }
    SwapFiles(database, swaps, names);
    for (const TSwap& swap : swaps) Delete(database, swap.SetAside);
}

} // namespace kartei
