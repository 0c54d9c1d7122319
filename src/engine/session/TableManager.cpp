#include "engine/session/TableManager.h"

#include "base/Text.h"
#include "engine/files/FlushTogether.h"
#include "engine/files/PathNames.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineManager.h"
#include "engine/session/LostSwap.h"
#include "engine/session/SessionManager.h"
#include "engine/storage/WriteBatch.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/threads/LockWaitEnd.h"
#include "engine/support/threads/LockWaitLimit.h"

#include <algorithm>
#include <chrono>
#include <utility>

namespace kartei {

TKarteiTableManager::TKarteiTableManager(TKarteiDatabaseManager& owner, std::string tableName)
    : FDatabaseManager(owner),
      FTableName(std::move(tableName)),
      FDataFile(owner.Engine(), *this),
      FIndexFile(owner.Engine(), *this, FDataFile),
      FBlobFile(owner.Engine(), *this, FDataFile) {}

TKarteiTableManager::~TKarteiTableManager() {
    try {
        RollbackTransaction();
        if (FIsOpen && Exclusive && !Temporary) FlushBuffers(false, false, false, false);
        ReleaseLocks();
    } catch (...) {
        // Ignore errors. To get them, close the table before destroying this object.
    }
    CloseFiles();
}

std::string TKarteiTableManager::ProperTableName() const {
    return ErrorTableName.empty() ? FTableName : ErrorTableName;
}

std::string TKarteiTableManager::ProperDatabaseName() const {
    return FDatabaseManager.ProperDatabaseName();
}

bool TKarteiTableManager::StrictChangeDetection() const {
    return FDatabaseManager.Session().StrictChangeDetection;
}

// A table that will replace another one is flushed only once, just before the replacement.
bool TKarteiTableManager::ForceBufferFlush() const {
    return FDatabaseManager.Session().ForceBufferFlush && !Temporary &&
           !IsTemporaryTableName(FTableName);
}

void TKarteiTableManager::Raise(TKarteiErrorCode errorCode) const {
    RaiseError(errorCode, {.TableName = ProperTableName(), .DatabaseName = ProperDatabaseName()});
}

// Opening and closing

std::array<TKarteiTableManager::TTableFile, 3> TKarteiTableManager::Files() {
    const TKarteiEngineSettings& settings = FDatabaseManager.Engine();
    return {{{FDataFile, settings.DataExtension, settings.DataTempExtension,
              settings.DataBackupExtension},
             {FIndexFile, settings.IndexExtension, settings.IndexTempExtension,
              settings.IndexBackupExtension},
             {FBlobFile, settings.BlobExtension, settings.BlobTempExtension,
              settings.BlobBackupExtension}}};
}

void TKarteiTableManager::AssignTableParams(bool deleteOnClose, bool isResultSet) {
    for (const TTableFile& file : Files()) {
        file.File.FileName = FDatabaseManager.Directory() + AnsiToUtf8(FTableName) +
                             (Temporary ? file.TempExtension : file.Extension);
        file.File.InMemory = FDatabaseManager.InMemory();
        file.File.Exclusive = Exclusive;
        file.File.ReadOnly = ReadOnly;
        file.File.Temporary = Temporary && deleteOnClose;
    }
    FIndexFile.BufferAll = isResultSet && !FIndexFile.InMemory;
}

void TKarteiTableManager::OpenTable(bool systemOpen, bool doHeaderChecks) {
    if (!FIsOpen) {
        TKarteiScopeGuard close([&] { CloseFiles(); });
        OpenFiles(doHeaderChecks);
        close.Dismiss();
        FIsOpen = true;
    }
    ++(systemOpen ? FSystemUseCount : FUseCount);
}

void TKarteiTableManager::OpenFiles(bool doHeaderChecks) {
    AssignTableParams(true, false);
    // The next PC that uses the folder undoes an interrupted write. But it can't do so while this
    // PC has the data file open exclusively. So UndoUnfinishedWriteAndRun() undoes such a write
    // before the file is opened.
    TKarteiJournal& journal = FDatabaseManager.Journal();
    journal.UndoUnfinishedWriteAndRun([&] {
        if (!Temporary && !ReadOnly && !FDataFile.InMemory && !FDataFile.Exists())
            FinishOrUndoCrashedSwap(FDatabaseManager.Engine(), FDatabaseManager.Directory(),
                                    AnsiToUtf8(FTableName));
        FDataFile.TKarteiEngineFile::OpenFile();
    });
    // Reads the file. The user may have to enter a password. Other PCs can write meanwhile, since
    // the journal is no longer locked.
    FDataFile.OpenFile();
    if (!Exclusive && !FDataFile.MarkedReadOnly())
        FTableManagerLocks = &FDatabaseManager.LockManager().AddTable(FTableName);
    // While this lock is held, no other user writes to the table, renames it or creates its index.
    if (FTableManagerLocks) FTableManagerLocks->ReadLock();
    TKarteiScopeGuard unlock([&] {
        if (FTableManagerLocks) FTableManagerLocks->ReadUnlock();
    });

    if (FTableManagerLocks) journal.UndoUnfinishedWrite();
    OpenOrCreateIndexFile();
    if (HasBlobFile()) FBlobFile.OpenFile();
    for (const TTableFile& file : Files()) {
        ReadOnly |= file.File.ReadOnly;
        FMarkedReadOnly |= file.File.IsOpen() && file.File.MarkedReadOnly();
    }
    FDataFile.ReadHeader(); // it may have changed before the lock was taken
    if (FDataFile.IsMarkedAsEmptied() && !ReadOnly) FinishCrashedEmptying();
    if (doHeaderChecks) CheckHeaders();
    unlock.Run();
    if (FMarkedReadOnly) FTableManagerLocks = nullptr;
}

// Creates a new index file if it is missing or too short. Throws other errors, which may be
// temporary.
void TKarteiTableManager::OpenOrCreateIndexFile() {
    try {
        FIndexFile.OpenFile();
        return;
    } catch (const EKarteiEngineError& e) {
        const bool isTooShort =
            e.ErrorCode == KARTEI_READERR && FIndexFile.GetSize() < IndexHeaderSize;
        if (e.ErrorCode != KARTEI_OSENOENT && !isTooShort) throw;
        FIndexFile.CloseFile();
    }

    // Create the file under the write lock, unless another PC has just done so.
    if (FTableManagerLocks) {
        FTableManagerLocks->ReadUnlock();
        FTableManagerLocks->WriteLock(true);
    }
    TKarteiScopeGuard unlock([&] {
        if (FTableManagerLocks) FTableManagerLocks->WriteUnlock(true);
    });
    if (IsIndexFileMissingOrCut()) {
        FIndexFile.CreateFile();
        FIndexFile.AddPrimaryIndex(AutoPrimaryIndexDefinition());
        FIndexFile.SetIndexDefinition(TextIndexPos, EmptyTextIndexDefinition());
        FIndexFile.WriteHeader(true);
        FIndexFile.WriteIndexDefinitions(true);
        FIndexFile.CloseFile();
    }
    unlock.Run();
    if (FTableManagerLocks) FTableManagerLocks->ReadLock();
    FIndexFile.OpenFile();
}

bool TKarteiTableManager::IsIndexFileMissingOrCut() {
    if (!FIndexFile.Exists()) return true;
    TKarteiEngineFile file(FDatabaseManager.Engine().Files);
    file.FileName = FIndexFile.FileName;
    file.InMemory = FIndexFile.InMemory;
    file.OpenFile();
    return file.GetSize() < IndexHeaderSize;
}

bool TKarteiTableManager::MissingIndex() const {
    return FDataFile.RecordCount() > 0 && FIndexFile.GetRootPageNumber(PrimaryIndexPos) == 0 &&
           FIndexFile.AutoPrimaryIndex() && FIndexFile.IndexCount() == 0;
}

void TKarteiTableManager::CloseTable(bool freeIfTemporary, bool systemOpen) {
    if (!FIsOpen) return;
    int& count = systemOpen ? FSystemUseCount : FUseCount;
    if (count > 0) --count;
    if (InUse() || FInTransaction) return;

    // If this fails, the table stays open with its changes, and closing can be tried again.
    if (Exclusive && Temporary && freeIfTemporary) {
        FreeBuffers(true, false, false);
    } else if (Exclusive) {
        FlushBuffers(true, false, false, false);
    }

    const bool isKept =
        FDatabaseManager.KeepTablesOpen || FDatabaseManager.Session().KeepIdleTables;
    const bool staysOpen = isKept && !systemOpen && !Exclusive;
    TKarteiScopeGuard close([&] {
        if (!staysOpen) CloseFiles();
    });
    ReleaseLocks();
    close.Run();
}

void TKarteiTableManager::CloseFiles() {
    FIndexFile.CloseFile();
    FBlobFile.CloseFile();
    FDataFile.CloseFile();
    FTableManagerLocks = nullptr;
    FMarkedReadOnly = FWrittenTo = FCacheIsStale = FIsOpen = false;
}

// Creating, deleting and renaming

void TKarteiTableManager::CreateTable(const TKarteiTableDefinition& definition, bool deleteOnClose,
                                      bool isResultSet) {
    Exclusive = true;
    ReadOnly = false;
    AssignTableParams(deleteOnClose, isResultSet);
    FDataFile.CreateFile();
    TKarteiScopeGuard deleteFiles([&] {
        CloseFiles();
        for (const TTableFile& file : Files()) {
            if (file.File.Exists()) file.File.DeleteFile();
        }
    });
    if (definition.Encrypted) FDatabaseManager.Session().AddPassword(definition.Password);
    UpdateDataHeader(definition);
    FDataFile.SetFieldDefinitions(definition.Fields);
    FDataFile.WriteHeader(true);
    FDataFile.WriteFieldDefinitions();
    FDataFile.InitializeBuffers();

    FIndexFile.CreateFile();
    FIndexFile.AddPrimaryIndex(definition.PrimaryIndex);
    for (const TKarteiIndexDefinition& index : definition.SecondaryIndexes)
        FIndexFile.AddSecondaryIndex(index);
    FIndexFile.SetIndexDefinition(TextIndexPos, definition.TextIndex);
    FIndexFile.WriteHeader(true);
    FIndexFile.WriteIndexDefinitions(true);
    FIndexFile.InitializeBuffers();

    if (HasBlobFile()) {
        FBlobFile.CreateFile();
        FBlobFile.WriteHeader(true);
        FBlobFile.InitializeBuffers();
    }
    deleteFiles.Dismiss();
    FIsOpen = true;
    FUseCount = 1;
}

// Deletes the data file first. This fails if any user has the table open, and then all files stay.
void TKarteiTableManager::DeleteTable() {
    AssignTableParams(false, false);
    FDataFile.DeleteFile();
    if (FIndexFile.Exists()) FIndexFile.DeleteFile();
    if (FBlobFile.Exists()) FBlobFile.DeleteFile();
}

void TKarteiTableManager::RenameTable(TKarteiDatabaseManager& newDatabaseManager,
                                      const std::string& newTableName, bool backupExtensions) {
    AssignTableParams(false, false);
    // Users who open the table under its new name wait for this lock until all files are renamed.
    TKarteiTableLockManager* const newLocks =
        backupExtensions ? nullptr : &newDatabaseManager.LockManager().AddTable(newTableName);
    if (newLocks) newLocks->WriteLock(true);
    TKarteiScopeGuard unlock([&] {
        if (newLocks) newLocks->WriteUnlock(true);
    });

    const auto newName = [&](const TTableFile& file) {
        return newDatabaseManager.Directory() + AnsiToUtf8(newTableName) +
               (backupExtensions ? file.BackupExtension : file.Extension);
    };
    const auto plan = [&](TKarteiRenames& renames) {
        if (!FDataFile.Exists()) Raise(KARTEI_OSENOENT);
        const auto [data, index, blob] = Files();
        for (const TTableFile& file : Files())
            if (backupExtensions) DeleteIfExists(newName(file));
        const std::string temporaryName = FDataFile.FileName + "~" + RandomDigits();
        renames.Add(FDataFile.FileName, temporaryName);
        renames.Add(FIndexFile.FileName, newName(index));
        renames.Add(FBlobFile.FileName, newName(blob));
        renames.Add(temporaryName, newName(data));
    };
    FDatabaseManager.Journal().Rename(
        true, {.TableName = ProperTableName(), .DatabaseName = ProperDatabaseName()}, plan);
    unlock.Run();
}

void TKarteiTableManager::DeleteIfExists(const std::string& fileName) const {
    TKarteiEngineFile file(FDatabaseManager.Engine().Files);
    file.FileName = fileName;
    file.InMemory = FDatabaseManager.InMemory();
    if (file.Exists()) file.DeleteFile();
}

// Writes the new headers of all files in one step, then removes the old blocks. Until they are
// removed, the data header marks the table as emptied.
void TKarteiTableManager::EmptyTable(const std::function<void()>& fillIndex) {
    if (!Temporary) FlushBuffers(false, false, false, false); // state to restore after a failure
    TKarteiScopeGuard takeBack([&] { DiscardChanges(); });
    FDataFile.ClearHeader();
    FIndexFile.ClearHeader();
    if (HasBlobFile()) FBlobFile.ClearHeader();
    FreeBuffers(true, false, false);
    {
        const TKarteiScopeGuard restore([&, bufferAll = std::exchange(FIndexFile.BufferAll, true)] {
            FIndexFile.BufferAll = bufferAll;
        });
        fillIndex();
        FDataFile.MarkAsEmptied();
        WriteChangesIfAny({this}, !Temporary);
    }
    takeBack.Dismiss();
    FinishEmptying();
}

void TKarteiTableManager::FinishEmptying() {
    TKarteiScopeGuard refuseNewOnes([&] {
        for (const TTableFile& file : Files()) file.File.CheckEndBeforeAppend();
    });
    FIndexFile.TruncateBehindLastBlock();
    if (HasBlobFile()) FBlobFile.TruncateBehindLastBlock();
    FDataFile.TruncateBehindLastBlock();
    refuseNewOnes.Dismiss();
    FDataFile.SetLastRecordID(0);
}

// Removes the old blocks if a program has crashed while emptying the table.
void TKarteiTableManager::FinishCrashedEmptying() {
    if (FTableManagerLocks) {
        FTableManagerLocks->ReadUnlock();
        FTableManagerLocks->WriteLock(true);
    }
    TKarteiScopeGuard unlock([&] {
        if (FTableManagerLocks) FTableManagerLocks->WriteUnlock(true);
    });
    const auto readHeaders = [&] {
        for (const TTableFile& file : Files())
            if (file.File.IsOpen()) file.File.ReadHeader();
    };
    readHeaders();
    if (FDataFile.IsMarkedAsEmptied()) { // otherwise another PC has just done it
        FinishEmptying();
        WriteChangesIfAny({this}, false);
    }
    unlock.Run();
    if (!FTableManagerLocks) return;
    FTableManagerLocks->ReadLock();
    readHeaders();
}

void TKarteiTableManager::EmptyIndex() {
    FIndexFile.ClearHeader();
    FIndexFile.FreeBuffers();
    FIndexFile.TruncateBehindLastBlock();
}

std::string TKarteiTableManager::IndexBackupName(const TKarteiDatabaseManager& database) const {
    return database.Directory() + AnsiToUtf8(FTableName) + database.Engine().IndexBackupExtension;
}

void TKarteiTableManager::InternalBackupIndex(TKarteiDatabaseManager& tempDatabaseManager) {
    FlushBuffers(false, false, false, false);
    FIndexFile.CopyToFile(IndexBackupName(tempDatabaseManager), 0);
}

void TKarteiTableManager::InternalRestoreIndex(TKarteiDatabaseManager& tempDatabaseManager,
                                               bool removeOnly, bool removeBackup) {
    const std::string backupName = IndexBackupName(tempDatabaseManager);
    if (!removeOnly) {
        PrepareUnjournaledWrite();
        FIndexFile.CopyFromFile(backupName);
        FIndexFile.FreeBuffers();
        FIndexFile.ReadHeader();
        FIndexFile.ReadIndexDefinitions();
    }
    if (!removeBackup) {
        if (&tempDatabaseManager == &FDatabaseManager) return;
        TKarteiEngineFile backup(FDatabaseManager.Engine().Files);
        backup.FileName = backupName;
        backup.InMemory = FDatabaseManager.InMemory();
        if (!backup.Exists()) return;
        backup.Exclusive = true;
        backup.OpenFile();
        backup.CopyToFile(IndexBackupName(FDatabaseManager), 0);
    }
    DeleteIfExists(backupName);
}

// Headers and passwords

void TKarteiTableManager::CheckHeaders() {
    FDataFile.CheckHeader();
    FIndexFile.CheckHeader();
    if (HasBlobFile()) FBlobFile.CheckHeader();
    if (FDataFile.RecordCount() < 0 || FDataFile.RecordCount() > FDataFile.IOBlocksUsed())
        Raise(KARTEI_HEADERCORRUPT);
    // After a crash, the data file can contain records that its header doesn't count yet. Only then
    // may the index and BLOB files be longer than their headers say. The next cursor adds the
    // records, and cuts the other two files.
    for (const TTableFile& file : Files()) {
        if (&file.File == &FDataFile || !file.File.IsOpen()) continue;
        const std::int64_t excess = file.File.GetSize() - file.File.FileSize();
        if (excess < 0 || (excess > 0 && FDataFile.GetSize() <= FDataFile.FileSize()))
            Raise(KARTEI_HEADERCORRUPT);
    }
}

TKarteiTableManager::TValidHeaders TKarteiTableManager::RepairHeaders(const TKarteiLogEvent& log,
                                                                      bool verifyOnly) {
    TValidHeaders valid;
    valid.Data = FDataFile.RepairHeader(log, verifyOnly);
    valid.Index = FIndexFile.RepairHeader(log, verifyOnly);
    if (HasBlobFile()) valid.Blob = FBlobFile.RepairHeader(log, verifyOnly);
    return valid;
}

void TKarteiTableManager::UpdateDataHeader(const TKarteiTableSettings& settings) {
    TMD5Digest digest;
    if (settings.Encrypted) {
        FDataPassword = RequirePassword([&](const TKarteiSessionManager& session) {
            return session.GetDataPassword(settings.Password);
        });
        digest = FDataPassword->VerificationDigest();
    }
    FDataFile.UpdateHeader(settings.LocaleID, settings.UserMajorVersion, settings.UserMinorVersion,
                           settings.Encrypted, digest, settings.Description, settings.IndexPageSize,
                           settings.BlobBlockSize, std::max(settings.LastAutoIncID, 0));
}

void TKarteiTableManager::VerifyDigest(const TMD5Digest& value) {
    FDataPassword = RequirePassword(
        [&](const TKarteiSessionManager& session) { return session.GetPasswordForDigest(value); });
}

template <class TFind>
TKarteiPasswordPtr TKarteiTableManager::RequirePassword(TFind find) const {
    const TKarteiSessionManager& session = FDatabaseManager.Session();
    do {
        if (TKarteiPasswordPtr password = find(session)) return password;
    } while (session.AskForPassword());
    Raise(KARTEI_NOTSUFFTABLERIGHTS);
}

// Reads long pieces, since on a network share each read is a round trip.
void TKarteiTableManager::CopyToMemory(const std::string& newTableName) {
    const std::int64_t pieceSize = 16 << 20;
    for (const TTableFile& file : Files()) {
        if (!file.File.IsOpen()) continue;
        TKarteiEngineFile copy(FDatabaseManager.Engine().Files);
        copy.FileName = AnsiToUtf8(newTableName) + file.Extension;
        copy.InMemory = true;
        copy.CreateFile();
        file.File.Seek(0);
        for (std::int64_t rest = file.File.GetSize(); rest > 0; rest -= pieceSize) {
            std::vector<std::uint8_t> piece(std::min(rest, pieceSize));
            file.File.Read(piece.data(), static_cast<int>(piece.size()));
            copy.Write(piece.data(), static_cast<int>(piece.size()));
        }
    }
}

// Locks between PCs

bool TKarteiTableManager::PerformChangeDetection() {
    for (const TTableFile& file : Files()) file.File.CheckNotReplaced();
    const bool changed = FDataFile.CheckForChanges();
    if (!changed && !FCacheIsStale && !FMayBeUndone) return false;
    FCacheIsStale = true; // until everything is reread
    // Undo the last write if it is unfinished. Reread the headers in any case, since another user
    // may have undone the write.
    FDatabaseManager.Journal().UndoUnfinishedWrite();
    FreeBuffers(false, true, false);
    for (const TTableFile& file : Files()) file.File.CheckEndBeforeAppend();
    FCacheIsStale = false;
    if (FMayBeUndone) {
        ++FDiscardCount; // changes Stamp() even if a later write repeats the old stamp
        FMayBeUndone = !FDatabaseManager.Journal().IsLastWriteFlushed();
    }
    return true;
}

// Called when a block had to be read from the file. When reading single blocks has taken as long as
// reading the whole data and index files would, reads both files. So no task takes more than twice
// the necessary time.
void TKarteiTableManager::HandleCacheMiss() {
    // On a network share, reading this much in one go takes as long as reading one block.
    const std::int64_t bytesPerMiss = 64 << 10;
    const std::int64_t fewestMisses = 16, mostMisses = 100;
    if (!FTableManagerLocks || FIsWriting || FDataFile.InMemory) return;
    const std::int64_t bytes = FDataFile.FileSize() + FIndexFile.FileSize();
    if (++FMisses < std::clamp(bytes / bytesPerMiss, fewestMisses, mostMisses)) return;
    PrefetchAll();
}

void TKarteiTableManager::PrefetchAll() {
    FMisses = 0;
    FDataFile.PrefetchAll(FDatabaseManager.Engine().MaxDataBufferSize);
    FIndexFile.PrefetchAll(FDatabaseManager.Engine().MaxIndexBufferSize);
}

bool TKarteiTableManager::SkipsPrefetch() const {
    return !FTableManagerLocks || FIsWriting || FDataFile.InMemory ||
           (FDataFile.SkipsPrefetch(FDatabaseManager.Engine().MaxDataBufferSize) &&
            FIndexFile.SkipsPrefetch(FDatabaseManager.Engine().MaxIndexBufferSize));
}

// Does nothing after LockTable(), which already keeps other users from writing.
bool TKarteiTableManager::ReadLockTable() {
    if (!FTableManagerLocks || FTableLock || !FTableManagerLocks->ReadLock()) return false;
    TKarteiScopeGuard unlock([&] { FTableManagerLocks->ReadUnlock(); });
    const bool changed = PerformChangeDetection();
    unlock.Dismiss();
    return changed;
}

void TKarteiTableManager::ReadUnlockTable() {
    if (FTableManagerLocks) FTableManagerLocks->ReadUnlock();
}

// A writer changes the stamp first. So while the file has the old stamp, there is no writer to wait
// for and no write to undo.
bool TKarteiTableManager::IsUnchangedByOthers() {
    return FTableManagerLocks && !FTableManagerLocks->IsLocked() && !FTableLock && !FCacheIsStale &&
           !FWriteHasFailed && !FMayBeUndone && FDataFile.IsStampUnchanged();
}

bool TKarteiTableManager::IsLastWriteUndone() {
    return FMayBeUndone && !FDataFile.IsStampUnchanged();
}

// Takes the write lock even after LockTable(), which keeps out neither readers nor transactions.
bool TKarteiTableManager::WriteLockTable() {
    if (FLostLocks.Table || !FLostLocks.Semaphores.empty()) RaiseLockLost();
    if (!FTableManagerLocks) return false;
    bool changed = false;
    if (FTableManagerLocks->WriteLock(!FInTransaction)) {
        TKarteiScopeGuard unlock([&] { FTableManagerLocks->WriteUnlock(true); });
        changed = PerformChangeDetection();
        unlock.Dismiss();
    }
    FIsWriting = true;
    return changed;
}

void TKarteiTableManager::WriteUnlockTable() {
    FIsWriting = false;
    if (FTableManagerLocks) FTableManagerLocks->WriteUnlock(!FInTransaction);
}

// Repeats `attempt` until it returns true, with the session's LockRetries and LockWait.
template <class TAttempt>
bool TKarteiTableManager::TryLock(TAttempt attempt) const {
    const TKarteiSessionManager& session = FDatabaseManager.Session();
    const std::chrono::milliseconds pause(session.LockWait);
    auto remaining = TKarteiLockWaitLimit::Bounded(TKarteiLockWaitLimit::None);
    const auto start = std::chrono::steady_clock::now();
    for (int failures = 0; !attempt(); remaining -= pause) {
        if (++failures > session.LockRetries || remaining.count() <= 0) return false;
        if (!TKarteiLockWaitCanceller::Sleep(std::min(pause, remaining), start)) return false;
    }
    return true;
}

// Waits until no other user has a transaction on the table. A transaction keeps its record locks
// until it ends. Returns false if this takes too long.
static bool AwaitTransaction(TKarteiTableLockManager& locks) {
    if (locks.IsLocked()) return true;
    try {
        locks.TransLock();
    } catch (const EKarteiEngineError&) {
        return false;
    }
    locks.TransUnlock();
    return true;
}

bool TKarteiTableManager::LockRecord(int recordToLock) {
    if (FTableLock || FTransactionTableLock) return false;
    if (recordToLock == 0 || RecordIsLocked(recordToLock)) Raise(KARTEI_RECLOCKFAILED);

    bool changed = false;
    const auto attempt = [&] {
        changed |= ReadLockTable();
        if (FRecordLocks.Lock(recordToLock, FInTransaction)) return true;
        ReadUnlockTable(); // while this waits, the record's user must be able to write to the table
        if (FTableManagerLocks && !AwaitTransaction(*FTableManagerLocks))
            Raise(KARTEI_RECLOCKFAILED);
        return false;
    };
    if (!TryLock(attempt)) Raise(KARTEI_RECLOCKFAILED);
    FLostLocks.Records.erase(recordToLock);
    return changed;
}

void TKarteiTableManager::UnlockRecord(int recordToUnlock) {
    if (FTableLock || FTransactionTableLock) return;
    if (FLostLocks.Records.erase(recordToUnlock) > 0) return;
    if (!FRecordLocks.Unlock(recordToUnlock, FInTransaction)) Raise(KARTEI_UNLOCKFAILED);
}

void TKarteiTableManager::UnlockAll() {
    FRecordLocks.UnlockAll();
    FTransactionTableLock |= std::exchange(FTableLock, false);
    if (!FInTransaction) ReleaseTransactionLocks();
}

void TKarteiTableManager::ReleaseTransactionLocks() {
    bool released = FRecordLocks.Release();
    if (std::exchange(FTransactionTableLock, false)) released = FDataFile.UnlockTable() && released;
    if (!released) Raise(KARTEI_UNLOCKFAILED);
}

bool TKarteiTableManager::LockTable() {
    if (FTableLock || !FRecordLocks.IsEmpty()) Raise(KARTEI_LOCKED);
    bool changed = false;
    if (!FTransactionTableLock) {
        if (!TryLock([&] { return FDataFile.LockTable(); })) Raise(KARTEI_LOCKED);
        TKarteiScopeGuard unlock([&] { FDataFile.UnlockTable(); });
        if (FTableManagerLocks && !FTableManagerLocks->IsLocked()) {
            changed = ReadLockTable();
            ReadUnlockTable();
        }
        unlock.Dismiss();
    }
    FTableLock = true;
    FTransactionTableLock = FLostLocks.Table = false;
    return changed;
}

void TKarteiTableManager::UnlockTable() {
    if (std::exchange(FLostLocks.Table, false)) return;
    if (!FTableLock && !FTransactionTableLock) Raise(KARTEI_UNLOCKFAILED);
    FTableLock = false;
    FTransactionTableLock = true;
    if (!FInTransaction) ReleaseTransactionLocks();
}

bool TKarteiTableManager::LockSemaphore(int semaphoreToLock) {
    if (semaphoreToLock < 1 || semaphoreToLock > TKarteiEngineManager::SemaphoreLockRange())
        return false;
    if (!TryLock([&] { return FDataFile.LockSemaphore(semaphoreToLock); })) return false;
    FSemaphoreLocks.insert(semaphoreToLock);
    return true;
}

bool TKarteiTableManager::UnlockSemaphore(int semaphoreToUnlock) {
    FLostLocks.Semaphores.erase(semaphoreToUnlock);
    return FSemaphoreLocks.erase(semaphoreToUnlock) > 0 &&
           FDataFile.UnlockSemaphore(semaphoreToUnlock);
}

void TKarteiTableManager::ReleaseLocks() {
    TKarteiScopeGuard writeUnlock([&] { WriteUnlockTable(); });
    TKarteiScopeGuard readUnlock([&] { ReadUnlockTable(); });
    for (const int semaphore : std::exchange(FSemaphoreLocks, {}))
        FDataFile.UnlockSemaphore(semaphore);
    UnlockAll();
    FLostLocks = {};
    readUnlock.Run();
    writeUnlock.Run();
}

bool TKarteiTableManager::HoldsLocks() const {
    return FTableLock || !FRecordLocks.IsEmpty() || !FSemaphoreLocks.empty();
}

void TKarteiTableManager::RevokeLocks() {
    FLostLocks.Records.insert(FRecordLocks.Held().begin(), FRecordLocks.Held().end());
    FLostLocks.Table |= FTableLock;
    for (const int semaphore : std::exchange(FSemaphoreLocks, {})) {
        FDataFile.UnlockSemaphore(semaphore);
        FLostLocks.Semaphores.insert(semaphore);
    }
    UnlockAll();
}

void TKarteiTableManager::CheckRecordLockNotLost(int recordNum) const {
    if (FLostLocks.Records.contains(recordNum)) RaiseLockLost();
}

void TKarteiTableManager::RaiseLockLost() const {
    RaiseError(KARTEI_REMOTECOMMLOST, {.TableName = ProperTableName(),
                                       .DatabaseName = ProperDatabaseName(),
                                       .Message = "others may have changed what was locked"});
}

// Writing

void TKarteiTableManager::FlushBuffers(bool adjustBuffers, bool forceDataHeader,
                                       bool forceIndexHeader, bool forceBlobHeader,
                                       bool forceOSFlush) {
    if (ReadOnly) return;
    if (FInTransaction) {
        UpdateHeaderStamps(forceDataHeader, forceIndexHeader, forceBlobHeader);
        return;
    }
    // After a failed rollback, write nothing: the data in memory are based on changes that were
    // never written.
    if (FCacheIsStale) {
        DiscardChanges();
        Raise(KARTEI_WRITEERR);
    }
    // If writing fails, discard the changes: another user may write next.
    TKarteiScopeGuard forget([&] {
        if (!Exclusive) DiscardChanges();
    });
    if (forceDataHeader) FDataFile.SetHeaderIsDirty();
    if (forceIndexHeader) FIndexFile.SetHeaderIsDirty();
    if (forceBlobHeader) FBlobFile.SetHeaderIsDirty();
    if (Exclusive) FlushIfTooMuchForJournal();
    WriteChangesIfAny({this}, forceOSFlush);
    forget.Dismiss();
    for (const TTableFile& file : Files()) {
        if (adjustBuffers && file.File.IsOpen()) file.File.AdjustBuffers();
    }
}

// If many blocks have changed, writes them without the journal. The journal would take twice the
// time, and block all other writers of the folder.
void TKarteiTableManager::FlushIfTooMuchForJournal() {
    const std::int64_t mostThroughJournal = 1 << 20;
    std::int64_t bytes = 0;
    for (const TTableFile& file : Files()) bytes += file.File.ChangedBytes();
    if (bytes <= mostThroughJournal) return;
    for (const TTableFile& file : Files()) {
        if (file.File.ChangedBytes() == 0) continue;
        file.File.SetHeaderIsDirty();
        file.File.FlushBuffers();
    }
}

bool TKarteiTableManager::HasUnwrittenChanges() {
    return std::ranges::any_of(Files(), [](const TTableFile& file) {
        return file.File.IsOpen() && file.File.HasUnwrittenChanges();
    });
}

// Writes the changes of all these tables together. Each data header gets a new stamp, by which
// other users notice the changes. If writing fails, all changes stay in memory.
bool TKarteiTableManager::WriteChangesIfAny(std::vector<TKarteiTableManager*> tables,
                                            bool forceOSFlush) {
    // The blocks that were written without the journal must be on the disk before the headers that
    // count them.
    for (TKarteiTableManager* table : tables) {
        if (table->FHasUnjournaledWrites && (forceOSFlush || table->ForceBufferFlush()))
            table->FlushFiles();
    }
    std::erase_if(tables, [](TKarteiTableManager* table) { return !table->HasUnwrittenChanges(); });
    if (tables.empty()) return false;

    std::vector<std::pair<TKarteiBufferedFile*, TKarteiBufferedFile::TChanges>> collected;
    TKarteiScopeGuard restore([&] {
        for (auto& [file, changes] : collected) file->MarkAsUnwritten(std::move(changes));
    });
    const auto collect = [&](TKarteiWriteBatch& batch) {
        for (TKarteiTableManager* table : tables) {
            table->FWriteHasFailed = true; // until the write is done
            table->FDataFile.SetHeaderIsDirty();
            batch.BeginTable();
            for (const TTableFile& file : table->Files()) {
                if (!file.File.IsOpen() || !file.File.HasUnwrittenChanges()) continue;
                collected.emplace_back(&file.File, file.File.Changes());
                file.File.CollectChanges(batch);
            }
        }
    };
    const bool flush =
        forceOSFlush || std::ranges::any_of(tables, &TKarteiTableManager::ForceBufferFlush);
    TKarteiJournal& journal = tables.front()->FDatabaseManager.Journal();
    journal.Write(flush, collect);
    restore.Dismiss();
    for (TKarteiTableManager* table : tables) {
        table->FWriteHasFailed = false;
        table->FMayBeUndone |= flush;
        if (journal.IsLastWriteFlushed()) table->FMayBeUndone = false;
    }
    return true;
}

void TKarteiTableManager::PrepareUnjournaledWrite() {
    if (FCacheIsStale) Raise(KARTEI_WRITEERR);
    UndoFailedWrite();
    FHasUnjournaledWrites = true;
}

void TKarteiTableManager::UndoFailedWrite() {
    if (!FWriteHasFailed) return;
    FDatabaseManager.Journal().UndoUnfinishedWrite();
    FWriteHasFailed = false;
}

void TKarteiTableManager::UpdateHeaderStamps(bool updateDataHeader, bool updateIndexHeader,
                                             bool updateBlobHeader) {
    if (updateDataHeader && FDataFile.IsOpen()) FDataFile.UpdateHeaderStamp();
    if (updateIndexHeader && FIndexFile.IsOpen()) FIndexFile.UpdateHeaderStamp();
    if (updateBlobHeader && FBlobFile.IsOpen()) FBlobFile.UpdateHeaderStamp();
}

void TKarteiTableManager::FreeBuffers(bool adjustBuffers, bool readHeaders, bool readIndexes) {
    const std::array<TTableFile, 3> files = Files();
    for (const TTableFile& file : files) file.File.FreeBuffers();
    UndoFailedWrite();
    for (const TTableFile& file : files) {
        if (!file.File.IsOpen()) continue;
        if (adjustBuffers) file.File.AdjustBuffers();
        if (readHeaders) file.File.ReadHeader();
    }
    if (readIndexes && FIndexFile.IsOpen()) FIndexFile.ReadIndexDefinitions();
}

void TKarteiTableManager::FlushOSBuffers() {
    if (ReadOnly || (ForceBufferFlush() && !FHasUnjournaledWrites)) return;
    FlushFiles();
    FDatabaseManager.Journal().UndoUnfinishedAndFlush();
}

void TKarteiTableManager::FlushFiles() {
    std::vector<TKarteiEngineFile*> openFiles;
    for (const TTableFile& file : Files()) {
        if (file.File.IsOpen()) openFiles.push_back(&file.File);
    }
    FlushTogether(openFiles);
    FHasUnjournaledWrites = false;
}

void TKarteiTableManager::DiscardChanges() {
    ++FDiscardCount;
    FCacheIsStale = true; // if reading fails, the next lock tries again
    FreeBuffers(true, true, false);
    FCacheIsStale = false;
}

// Transactions

void TKarteiTableManager::StartTransaction() {
    if (ReadOnly || ResultSet || FInTransaction) return;
    if (Exclusive) FlushBuffers(false, false, false, false); // a rollback restores this state
    if (FTableManagerLocks) PerformChangeDetection();
    FInTransaction = true;
}

bool TKarteiTableManager::CommitTransaction(std::vector<TKarteiTableManager*> tables,
                                            bool forceFlush) {
    std::erase_if(tables, [](const TKarteiTableManager* table) { return !table->FInTransaction; });
    return WriteChangesIfAny(std::move(tables), forceFlush);
}

void TKarteiTableManager::EndCommittedTransaction() {
    if (std::exchange(FInTransaction, false)) ReleaseTransactionLocks();
}

void TKarteiTableManager::RollbackTransaction() {
    if (!std::exchange(FInTransaction, false)) return;
    TKarteiScopeGuard unlock([&] { ReleaseTransactionLocks(); });
    DiscardChanges();
    unlock.Run();
}

} // namespace kartei
