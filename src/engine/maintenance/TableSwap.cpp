#include "engine/maintenance/TableSwap.h"

#include "base/Text.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineManager.h"
#include "engine/session/ScopeGuard.h"
#include "engine/session/SessionManager.h"

#include <array>
#include <chrono>
#include <thread>
#include <utility>
#include <vector>

namespace kartei {

namespace {

using TFileNames = std::array<std::string, 3>; // the paths of a table's data, index and BLOB file

TFileNames WithExtensions(const TKarteiDatabaseManager& database, const std::string& tableName,
                          const TFileNames& extensions) {
    TFileNames names;
    for (std::size_t i = 0; i < names.size(); i++)
        names[i] = database.Directory() + AnsiToUtf8(tableName) + extensions[i];
    return names;
}

TFileNames FileNames(const TKarteiDatabaseManager& database, const std::string& tableName) {
    const TKarteiEngineSettings& settings = database.Engine();
    return WithExtensions(
        database, tableName,
        {settings.DataExtension, settings.IndexExtension, settings.BlobExtension});
}

TFileNames BackupNames(const TKarteiDatabaseManager& database, const std::string& tableName) {
    const TKarteiEngineSettings& settings = database.Engine();
    return WithExtensions(database, tableName,
                          {settings.DataBackupExtension, settings.IndexBackupExtension,
                           settings.BlobBackupExtension});
}

bool Exists(const TKarteiDatabaseManager& database, const std::string& fileName) {
    return database.Engine().Files.FileExists(fileName, database.InMemory());
}

bool AnyExists(const TKarteiDatabaseManager& database, const TFileNames& names) {
    return std::any_of(names.begin(), names.end(),
                       [&](const std::string& name) { return Exists(database, name); });
}

// What can't be deleted does no harm: no table has these names.
void Delete(const TKarteiDatabaseManager& database, const TFileNames& names) {
    for (const std::string& name : names)
        if (Exists(database, name)) database.Engine().Files.DeleteFile(name, database.InMemory());
}

// Where tables are kept open, also one that nobody uses.
void CloseIdleTable(TKarteiDatabaseManager& database, const std::string& tableName) {
    if (!database.TableExists(tableName, true)) return;
    TKarteiTableManager& table = database.OpenTable(tableName, {.SystemOpen = true});
    database.CloseTable(table, true, true);
}

// Renames files, and takes that back in the reverse order unless it is told to keep it.
class TRenames {
public:
    TRenames(TKarteiDatabaseManager& database, const std::string& tableName)
        : FDatabase(database), FTableName(tableName) {}
    ~TRenames() {
        for (auto done = FDone.rbegin(); done != FDone.rend(); ++done)
            TryToRename(done->second, done->first);
    }
    TRenames(const TRenames&) = delete;
    TRenames& operator=(const TRenames&) = delete;

    void Rename(const std::string& name, const std::string& newName) {
        if (!Exists(FDatabase, name)) return;
        if (const int error = TryToRename(name, newName))
            RaiseError(static_cast<std::uint16_t>(error),
                       {.TableName = FTableName, .DatabaseName = FDatabase.ProperDatabaseName()});
        FDone.emplace_back(name, newName);
    }
    void Keep() { FDone.clear(); }

private:
    // Virus scanners and backup programs open new files, and let go of them soon.
    int TryToRename(const std::string& name, const std::string& newName) const {
        const TKarteiSessionManager& session = FDatabase.Session();
        for (int retries = session.LockRetries;; retries--) {
            const int error =
                FDatabase.Engine().Files.RenameFile(name, FDatabase.InMemory(), newName);
            if (error != KARTEI_OSEACCES || retries <= 0) return error;
            std::this_thread::sleep_for(std::chrono::milliseconds(session.LockWait));
        }
    }

    TKarteiDatabaseManager& FDatabase;
    const std::string FTableName;
    std::vector<std::pair<std::string, std::string>> FDone;
};

TFileNames FreeNames(const TKarteiDatabaseManager& database, const TFileNames& names) {
    for (int number = 1;; number++) {
        TFileNames free = names;
        for (std::string& name : free) name += "~" + std::to_string(number);
        if (!AnyExists(database, free)) return free;
    }
}

void Flush(const TKarteiDatabaseManager& database, const std::string& fileName) {
    TKarteiEngineFile file(database.Engine().Files);
    file.FileName = fileName;
    file.InMemory = database.InMemory();
    file.OpenFile();
    file.Flush();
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
    if (copy.GetSize() != source.GetSize())
        RaiseError(KARTEI_WRITEERR, {.TableName = copy.ProperFileName()});
}

} // namespace

std::string FreeTableName(const TKarteiDatabaseManager& database, const std::string& tableName) {
    for (int number = 1;; number++) {
        const std::string suffix = "~" + std::to_string(number);
        const std::string name = tableName.substr(0, MaxNameLength - suffix.size()) + suffix;
        if (!database.TableExists(name, true) && !AnyExists(database, FileNames(database, name)))
            return name;
    }
}

std::string FreeFileName(const TKarteiDatabaseManager& database, const std::string& fileName) {
    for (int number = 1;; number++) {
        const std::string name = fileName + "~" + std::to_string(number);
        if (!Exists(database, name)) return name;
    }
}

void ReplaceTable(TKarteiDatabaseManager& newDatabase, const std::string& newTableName,
                  TKarteiDatabaseManager& database, const std::string& tableName, bool keepBackup,
                  const std::function<void()>& closeOldTable) {
    database.CheckNotReadOnly(tableName);

    // From another folder the files come first, while the old table is still untouched: that can
    // take long, and the disk can be full.
    const TFileNames sourceFiles = FileNames(newDatabase, newTableName);
    const bool isElsewhere =
        newDatabase.InMemory() != database.InMemory() ||
        FileNameKey(newDatabase.Directory()) != FileNameKey(database.Directory());
    const TFileNames newFiles =
        isElsewhere ? FileNames(database, FreeTableName(database, tableName)) : sourceFiles;
    TKarteiScopeGuard deleteCopies([&] {
        if (isElsewhere) Delete(database, newFiles);
    });
    for (std::size_t i = 0; i < newFiles.size(); i++) {
        if (i > 0 && !Exists(newDatabase, sourceFiles[i])) continue;
        if (isElsewhere) CopyFile(newDatabase, sourceFiles[i], database, newFiles[i]);
        Flush(database, newFiles[i]);
    }

    // Who opens the old table before it is renamed waits for this lock, and with the table open it
    // isn't renamed. So nothing is written into a table that is about to go.
    TKarteiTableLockManager& locks = database.LockManager().AddTable(tableName);
    locks.WriteLock(true);
    TKarteiScopeGuard unlock([&] { locks.WriteUnlock(true); });
    if (closeOldTable) closeOldTable();
    CloseIdleTable(database, tableName);

    const TFileNames oldFiles = FileNames(database, tableName);
    const TFileNames backups = BackupNames(database, tableName);
    const TFileNames& obsolete = keepBackup ? backups : oldFiles;
    const TFileNames setAside = FreeNames(database, obsolete);
    TRenames renames(database, tableName);
    for (int i = 0; i < 3; i++) renames.Rename(obsolete[i], setAside[i]);
    for (int i = 0; i < 3 && keepBackup; i++) renames.Rename(oldFiles[i], backups[i]);
    for (int i = 2; i >= 0; i--) renames.Rename(newFiles[i], oldFiles[i]);
    renames.Keep();
    deleteCopies.Dismiss();
    unlock.Run();
    Delete(database, setAside);
    if (isElsewhere) Delete(newDatabase, sourceFiles);
}

} // namespace kartei
