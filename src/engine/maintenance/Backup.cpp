// Backups of a database: the files of its tables, byte for byte, in one file.
//
// The format of the file, with sizes in bytes:
// - the digest of the engine's signature, the engine's version (8), the time (8), the description
// - the number of tables (4) and their names
// - for each table its data file, index file and, if there are BLOB fields, BLOB file
//
// Each of these files has its name, its size (8) and its copy. Behind the name of a data file is
// the number of BLOB fields (4).

#include "base/Text.h"
#include "engine/maintenance/LogTime.h"
#include "engine/maintenance/NewFile.h"
#include "engine/maintenance/TableSwap.h"
#include "engine/maintenance/TableWork.h"
#include "engine/remote/client/RemoteFiles.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "engine/support/DateTime.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

namespace {

// The extension is a pointer to an engine setting, not a text. It is looked up in the engine at
// hand when a file name is built.
struct TFileKind {
    std::string TKarteiEngineSettings::*Extension;
    const char* Name;
    const char* NameInBackupLog;
};
// The order is part of the format, as WriteTable and ReadTable both go through it by position. The
// BLOB file is last so that a table without BLOB fields can stop after two files.
const TFileKind FileKinds[] = {{&TKarteiEngineSettings::DataExtension, " (data)", " (data)"},
                               {&TKarteiEngineSettings::IndexExtension, " (indexes)", " (index)"},
                               {&TKarteiEngineSettings::BlobExtension, " (BLOBs)", " (BLOBs)"}};

// Writes the bytes as they are in memory, so the type of the argument decides the size in the
// file. An std::int32_t takes 4 bytes, and ReadValue must be called with a type of the same size.
// Only types that can be copied bytewise are suitable.
template <class T>
void WriteValue(TKarteiEngineFile& file, const T& value) {
    file.Write(&value, sizeof value);
}

template <class T>
T ReadValue(TKarteiEngineFile& file) {
    T value;
    file.Read(&value, sizeof value);
    return value;
}

void Log(const TKarteiBackupEvents& events, const std::string& line) {
    if (events.OnLog) events.OnLog(line);
}

// The result refers to `events`, which must outlive it, but has its own copy of the step. It drops
// the file name it is given and reports the step instead.
TKarteiCopyFileEvent Progress(const TKarteiBackupEvents& events, std::string step) {
    return [&events, step = std::move(step)](const std::string&, int percentDone) {
        if (events.OnSteppedProgress) events.OnSteppedProgress(step, percentDone);
    };
}

// Undoes unfinished writes, and runs `work` while nobody can write to the database. Logs errors.
bool RunBackupWork(TKarteiDatabaseManager& database, const std::string& title,
                   const std::string& noun, const TKarteiBackupEvents& events,
                   const std::function<void()>& work) {
    // Stands outside the try block, so its exceptions reach the caller instead of becoming a log
    // line and false.
    database.CheckTransaction();
    const std::string what = " of database " + database.ProperDatabaseName();
    Log(events, title + what + " started at " + LogTimeText());
    try {
        database.LockManager().TransLockDatabase();
        // Created only after the lock is taken, so a failed lock isn't released. When `work`
        // throws, the lock is released before the error is logged.
        const TKarteiScopeGuard unlock([&] { database.LockManager().TransUnlockDatabase(); });
        // Done under the lock and before `work`, so that the files are complete when they are
        // copied or replaced.
        database.Journal().UndoUnfinishedWrite();
        work();
    } catch (const std::exception& e) {
        Log(events, "Error during " + noun + what + " - " + Utf8ToAnsi(e.what()));
        return false;
    }
    Log(events, title + what + " completed at " + LogTimeText());
    return true;
}

// Writing

void WriteHeader(TKarteiEngineFile& file, const TKarteiEngineManager& engine,
                 const TKarteiBackupInfo& info) {
    // The constructor of TBackupReader reads these values in the same order and with the same
    // types, so a change here needs the same change there.
    WriteValue(file, engine.SignatureDigest());
    WriteValue(file, TKarteiEngineManager::EngineVersion());
    WriteValue(file, info.DateTime);
    file.WriteString(info.Description);
    WriteValue(file, static_cast<std::int32_t>(info.Tables.size()));
    for (const std::string& name : info.Tables) file.WriteString(name);
}

void WriteTable(TKarteiEngineFile& backup, TKarteiDatabaseManager& database,
                const std::string& name, int compression, const TKarteiBackupEvents& events) {
    Log(events, "Starting backup of table " + name);
    TKarteiTableManager& table = database.OpenTable(name, {});
    TKarteiScopeGuard close([&] { database.CloseTable(table); });
    // Stored behind the name of the data file, since it tells the reader whether a third file
    // follows.
    const std::int32_t blobFields = table.DataFile().BlobFieldCount();
    TKarteiEngineFile* const files[] = {&table.DataFile(), &table.IndexFile(), &table.BlobFile()};
    for (int i = 0; i < (blobFields > 0 ? 3 : 2); i++) {
        const TFileKind& kind = FileKinds[i];
        // Stops the whole backup, because the reader expects each file of a table and has no mark
        // for a missing one.
        if (!files[i]->IsOpen()) RaiseError(KARTEI_OSENOENT, {.TableName = name});
        // This is the size of the table's own file, not of its copy in the backup, which may be
        // compressed.
        const std::int64_t size = files[i]->GetSize();
        backup.WriteString(name + database.Engine().*kind.Extension);
        if (i == 0) WriteValue(backup, blobFields);
        WriteValue(backup, size);
        Log(events, "Backing up table " + name + kind.NameInBackupLog + " " + std::to_string(size) +
                        " bytes");
        files[i]->CopyTo(backup, compression, Progress(events, name + kind.Name),
                         database.Session().ProgressPercent());
    }
    close.Run();
    Log(events, "Backup of table " + name + " completed");
}

// Reading

class TBackupReader {
public:
    TBackupReader(TKarteiEngineManager& engine, const std::string& backupName);

    const TKarteiBackupInfo& Info() const { return FInfo; }
    // For each file of the next table, readFile must read or skip `size` bytes of `source`.
    using TTake =
        std::function<void(const TFileKind& kind, TKarteiEngineFile& source, std::int64_t size)>;
    // The file is read only forwards, so this must be called once for each name in Info().Tables,
    // in that order, even for tables nobody wants.
    void ReadTable(const std::string& name, const TTake& readFile);

private:
    void Check(bool isValid) const {
        if (!isValid) RaiseError(KARTEI_BADSIGNATURE, {.TableName = Utf8ToAnsi(FFile.FileName)});
    }

    const TKarteiEngineManager& FEngine;
    TKarteiEngineFile FFile;
    TKarteiBackupInfo FInfo;
};

// Reads the header and stops in front of the first table. The signature is checked before any
// other value is used, so a foreign file is rejected early.
TBackupReader::TBackupReader(TKarteiEngineManager& engine, const std::string& backupName)
    : FEngine(engine), FFile(engine.Files) {
    FFile.FileName = backupName;
    FFile.Exclusive = true;
    FFile.OpenFile();
    Check(engine.AcceptsSignature(ReadValue<TMD5Digest>(FFile)));
    // The value is read only to move on to the time behind it.
    ReadValue<std::int64_t>(FFile); // the engine's version, which makes no difference
    FInfo.DateTime = ReadValue<double>(FFile);
    FInfo.Description = FFile.ReadString();
    const auto count = ReadValue<std::int32_t>(FFile);
    Check(count >= 0);
    for (int i = 0; i < count; i++) FInfo.Tables.push_back(FFile.ReadString());
}

void TBackupReader::ReadTable(const std::string& name, const TTake& readFile) {
    std::int32_t blobFields = 0;
    // The limit is worked out anew on each pass. It is 2 at first, and becomes 3 once the first
    // pass has read a number of BLOB fields above 0.
    for (int i = 0; i < (blobFields > 0 ? 3 : 2); i++) {
        const std::string fileName = FFile.ReadString();
        // Besides the right table and kind, a matching name shows that the file before it was read
        // to its exact end.
        Check(!IsPathName(fileName) && SameName(fileName, name + FEngine.*FileKinds[i].Extension));
        if (i == 0) blobFields = ReadValue<std::int32_t>(FFile);
        const auto size = ReadValue<std::int64_t>(FFile);
        Check(blobFields >= 0 && size >= FileHeaderSize);
        readFile(FileKinds[i], FFile, size);
    }
}

// Tables from a backup. They have temporary names until they replace the old tables.
class TRestoredTables {
public:
    explicit TRestoredTables(TKarteiDatabaseManager& database) : FDatabase(database) {}
    // Deletes the files by their temporary names, also when restoring ends with an exception
    // halfway.
    ~TRestoredTables() {
        for (const std::string& file : FFiles)
            FDatabase.Engine().Files.DeleteFile(file, FDatabase.InMemory());
    }
    // A copy would delete the files while the original still needs them.
    TRestoredTables(const TRestoredTables&) = delete;

    void Read(TBackupReader& reader, const std::string& name, const TKarteiBackupEvents& events);
    const std::vector<TKarteiReplacement>& Tables() const { return FTables; }

private:
    TKarteiDatabaseManager& FDatabase;
    std::vector<TKarteiReplacement> FTables;
    std::vector<std::string> FFiles;
};

// Table names are ANSI and file names UTF-8, hence the conversion. CheckTableIsFree relies on the
// exclusive mode set here.
void ConfigureTableFile(TKarteiEngineFile& file, const TKarteiDatabaseManager& database,
                        const std::string& fileName) {
    file.FileName = database.Directory() + AnsiToUtf8(fileName);
    file.InMemory = database.InMemory();
    file.Exclusive = true;
}

void TRestoredTables::Read(TBackupReader& reader, const std::string& name,
                           const TKarteiBackupEvents& events) {
    Log(events, "Starting restore of table " + name);
    const std::string freeName = UnusedTableName(name);
    reader.ReadTable(name, [&](const TFileKind& kind, TKarteiEngineFile& source,
                               std::int64_t size) {
        TKarteiEngineFile file(FDatabase.Engine().Files);
        ConfigureTableFile(file, FDatabase, freeName + FDatabase.Engine().*kind.Extension);
        // Noted before the file is created, so that the destructor also removes a file whose
        // creation or copying fails.
        FFiles.push_back(file.FileName);
        file.CreateFile();
        Log(events, "Restoring table " + name + kind.Name + " " + std::to_string(size) + " bytes");
        file.CopyFrom(source, size, Progress(events, name + kind.Name),
                      FDatabase.Session().ProgressPercent());
    });
    // Reached only when all files of the table have been read, so an incomplete table is never
    // offered for replacement.
    FTables.push_back({name, freeName});
}

// Returns false only if the table is certainly damaged. Tables of older versions or with an unknown
// password can't be checked.
bool TableMayBeSound(TKarteiDatabaseManager& database, const std::string& name,
                     const std::string& nameInErrors) {
    TKarteiCursor& cursor = database.AddCursor(std::make_unique<TKarteiCursor>(database));
    const TKarteiScopeGuard remove([&] { database.RemoveCursor(cursor); });
    // Errors then show the name the user knows instead of the temporary one.
    cursor.SetErrorTableName(nameInErrors);
    cursor.SetTableName(name);
    cursor.Exclusive = cursor.SuppressTriggers = true;
    try {
        return RepairTable(cursor, true);
    } catch (const EKarteiEngineError& e) {
        // These two errors mean that the table couldn't be checked, so it gets the benefit of the
        // doubt. Other engine errors count as damage.
        return e.ErrorCode == KARTEI_OLDVERSION || e.ErrorCode == KARTEI_NOTSUFFTABLERIGHTS;
    }
}

// Throws if the restored table is damaged and the existing one isn't. Uncompressed backups have no
// checksums that would show the damage earlier.
void CheckBackupIsNoWorse(TKarteiDatabaseManager& database, const TKarteiReplacement& table,
                          const TKarteiBackupEvents& events) {
    const std::string& name = table.TableName;
    if (TableMayBeSound(database, table.NewTableName, name)) return;
    // The existing table is checked only if the restored one is damaged. If it is missing or
    // damaged as well, nothing better would be lost, so the restore goes on with a line in the
    // log.
    if (database.TableExists(name) && TableMayBeSound(database, name, name))
        RaiseError(KARTEI_FILECORRUPT, {.TableName = name});
    Log(events, "Table " + name + " is damaged in the backup");
}

// Throws KARTEI_OSEACCES if anyone has the table open.
void CheckTableIsFree(const TKarteiDatabaseManager& database, const std::string& name) {
    TKarteiEngineFile file(database.Engine().Files);
    ConfigureTableFile(file, database, name + database.Engine().DataExtension);
    // Opening exclusively fails while someone else has the file open. Without a file there is no
    // table that could be in use.
    if (file.Exists()) file.OpenFile();
}

} // namespace

bool TKarteiDatabaseManager::Backup(const std::string& backupName, const std::string& description,
                                    int compression, const std::vector<std::string>& tableNames,
                                    const TKarteiBackupEvents& events) {
    if (FSession.Remote())
        return RemoteBackup(*this, backupName, description, compression, tableNames, events);
    return RunBackupWork(*this, "Backup", "backup", events, [&] {
        TKarteiNewFile backup(Engine().Files, backupName);
        Log(events, "Backup file " + Utf8ToAnsi(backupName) + " created");
        TKarteiBackupInfo info = {description, Now(), {}};
        // The header gets the same base names that WriteTable uses below, so the reader can match
        // them with the file names.
        for (const std::string& name : tableNames) info.Tables.push_back(BaseName(name, false));
        WriteHeader(backup.File(), Engine(), info);
        for (const std::string& name : info.Tables)
            WriteTable(backup.File(), *this, name, compression, events);
        // Reached only after each table has been written, so an error before this leaves an
        // existing backup as it was.
        backup.ReplaceOldFile();
    });
}

std::optional<TKarteiBackupInfo>
TKarteiDatabaseManager::BackupInfo(const std::string& backupName) const {
    if (FSession.Remote()) return RemoteBackupInfo(*this, backupName);
    try {
        // Reads only the header, so a result doesn't mean that the tables behind it are complete.
        return TBackupReader(Engine(), backupName).Info();
    } catch (const EKarteiEngineError&) {
        return {};
    }
}

// The contents of the tables belong together, so all are read before the first one is replaced.
bool TKarteiDatabaseManager::Restore(const std::string& backupName,
                                     const std::vector<std::string>& tableNames,
                                     const TKarteiBackupEvents& events) {
    if (FSession.Remote()) return RemoteRestore(*this, backupName, tableNames, events);
    return RunBackupWork(*this, "Restore", "restore", events, [&] {
        TBackupReader reader(Engine(), backupName);
        Log(events, "Backup file " + Utf8ToAnsi(backupName) + " read");
        FLockManager.TransWriteLockDatabase();
        const TKarteiScopeGuard unlock([&] { FLockManager.TransWriteUnlockDatabase(); });
        // Declared after the lock's guard and so destroyed before it: the temporary files are
        // deleted while the database is still locked.
        TRestoredTables restored(*this);
        // Tables still to be read, each only once even if the backup has it twice.
        std::vector<std::string> missing = tableNames;
        // Follows the order of the backup, not of the request. If it holds A, B and C and only C
        // is wanted, A and B are skipped to reach C.
        for (const std::string& name : reader.Info().Tables) {
            const auto isSame = [&](const std::string& wanted) {
                return SameName(BaseName(wanted, false), name);
            };
            if (std::erase_if(missing, isSame) > 0)
                restored.Read(reader, name, events);
            else
                reader.ReadTable(name, [](const TFileKind&, auto& source, std::int64_t size) {
                    TKarteiEngineFile::SkipFrom(source, size);
                });
        }
        // All tables are checked before the first is replaced, so a problem with the second one
        // leaves the first untouched too.
        for (const auto& table : restored.Tables()) {
            // Must come before CheckTableIsFree, whose exclusive opening would otherwise fail
            // because of this database's own open table.
            CloseTableOrThrow(table.TableName);
            CheckTableIsFree(*this, table.TableName);
            CheckBackupIsNoWorse(*this, table, events);
        }
        ReplaceTables(*this, restored.Tables());
        for (const auto& table : restored.Tables())
            Log(events, "Restore of table " + table.TableName + " completed");
    });
}

} // namespace kartei
