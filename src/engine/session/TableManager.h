// One open table: its files, its locks, and what a transaction has changed in it.
//
// All cursors of a database share one table manager for the table, on one thread at a time. Using
// its three files needs the read lock or the write lock.
//
// What was read stays in memory until a new lock shows that another user has written to the table.
#pragma once

#include "engine/session/LockManager.h"
#include "engine/session/Password.h"
#include "engine/session/RecordLocks.h"
#include "engine/session/TableDefinition.h"
#include "engine/storage/BlobFile.h"
#include "engine/storage/DataFile.h"
#include "engine/storage/IndexFile.h"

#include <array>
#include <functional>
#include <set>
#include <string>
#include <vector>

namespace kartei {

class TKarteiDatabaseManager;

class TKarteiTableManager final : public TKarteiTableContext {
public:
    // tableName has no folder and no extension. Doesn't open or create the table.
    TKarteiTableManager(TKarteiDatabaseManager& owner, std::string tableName);
    ~TKarteiTableManager(); // rolls back a transaction and closes the files
    TKarteiTableManager(const TKarteiTableManager&) = delete;
    TKarteiTableManager& operator=(const TKarteiTableManager&) = delete;

    TKarteiDatabaseManager& DatabaseManager() const { return FDatabaseManager; }
    TKarteiDataFile& DataFile() { return FDataFile; }
    TKarteiIndexFile& IndexFile() { return FIndexFile; }
    TKarteiBlobFile& BlobFile() { return FBlobFile; } // only open if there are BLOB fields
    const TKarteiDataFile& DataFile() const { return FDataFile; }
    const TKarteiIndexFile& IndexFile() const { return FIndexFile; }
    const TKarteiBlobFile& BlobFile() const { return FBlobFile; }

    const std::string& TableName() const { return FTableName; }
    std::string ProperTableName() const override; // for messages
    std::string ProperDatabaseName() const override;

    // Set these members before opening or creating the table.
    std::string ErrorTableName; // messages show it instead of the table's name
    bool Exclusive = false;     // nobody else has the table open, so it needs no locks
    // The files have the extensions of temporary tables, and closing the table deletes them.
    // Exception: a table that CreateTable() created without deleteOnClose survives its first close,
    // and is deleted at the next one.
    bool Temporary = false;
    bool ResultSet = false; // the table is a query's result and never part of a transaction
    bool ReadOnly = false;  // also true after opening if its files can't be written

    bool IsOpen() const { return FIsOpen; }
    // Counts cursors, except those that the engine opens for itself.
    int UseCount() const { return FUseCount; }
    bool InUse() const { return FUseCount + FSystemUseCount > 0; }
    bool MarkedReadOnly() const { return FMarkedReadOnly; } // by its files' read-only attribute
    bool Encrypted() const { return FDataFile.Encrypted(); }
    std::string Password() const { return FDataPassword ? FDataPassword->Text() : ""; }
    // Returns true if the table has records but its index file was missing, so that the primary
    // index must be rebuilt. Check this again under the write lock: another PC may have rebuilt it.
    bool MissingIndex() const;

    // Stamps by which cursors notice changes. Only compare them for equality.
    int LastDataUpdateStamp() const { return Stamp(FDataFile); }
    int LastIndexUpdateStamp() const { return Stamp(FIndexFile); }
    int LastBlobUpdateStamp() const { return Stamp(FBlobFile); }

    // Only the database manager calls these functions. With systemOpen, the engine opens the table
    // for itself, which doesn't count as a user. After its last user has left, the table is closed.
    // It stays open in a transaction, or if the database keeps its tables open.
    void OpenTable(bool systemOpen, bool doHeaderChecks);
    void CloseTable(bool freeIfTemporary, bool systemOpen);
    // Creates a table, or replaces one that isn't open, and opens it exclusively for its first
    // user. Without deleteOnClose, a temporary table stays on the disk.
    void CreateTable(const TKarteiTableDefinition& definition, bool deleteOnClose,
                     bool isResultSet);
    void DeleteTable();
    // Moves the table to newDatabaseManager. With backupExtensions, the table becomes a backup, and
    // replaces an older backup of this name.
    void RenameTable(TKarteiDatabaseManager& newDatabaseManager, const std::string& newTableName,
                     bool backupExtensions);

    // Removes all records, or changes nothing if it fails. The table must be open exclusively.
    // fillIndex() stores the settings that the emptied index must keep.
    void EmptyTable(const std::function<void()>& fillIndex = [] {});
    void EmptyIndex();
    void UpdateDataHeader(const TKarteiTableSettings& settings);
    // Copy the index file to the folder of another database, and back from there.
    void InternalBackupIndex(TKarteiDatabaseManager& tempDatabaseManager);
    void InternalRestoreIndex(TKarteiDatabaseManager& tempDatabaseManager, bool removeOnly,
                              bool removeBackup);

    struct TValidHeaders {
        bool Data = true;
        bool Index = true;
        bool Blob = true;
    };
    void CheckHeaders(); // throws KARTEI_HEADERCORRUPT
    // Logs each error, and corrects it unless verifyOnly is true.
    TValidHeaders RepairHeaders(const TKarteiLogEvent& log, bool verifyOnly);

    // Locks. ReadLockTable(), WriteLockTable(), LockRecord() and LockTable() return true if other
    // users have changed the table. The cached blocks are then discarded, and cursors must find
    // their positions again. If a lock fails, these functions throw and hold no new lock. Exclusive
    // and read-only tables need no locks.

    bool ReadLockTable();
    void ReadUnlockTable(); // does nothing if it isn't held
    // Returns whether no other user has written to the table since this session last locked it.
    // Needs no lock.
    bool IsUnchangedByOthers();
    // Returns whether this session's last write to the table was undone after a power cut. Call
    // this only in a transaction that has changed nothing.
    bool IsLastWriteUndone();
    int ReadDepth = 0;     // nested reads; the outermost one releases the lock
    bool WriteLockTable(); // call ReadUnlockTable() first
    void WriteUnlockTable();

    // Resets the count of blocks that were read one by one. If a task reads too many, the files are
    // read completely. Call this when a task begins.
    void ForgetMisses() { FMisses = 0; }
    // Reads the data and the index file at once, unless they are in memory or too large. The table
    // must be locked.
    void PrefetchAll();
    bool SkipsPrefetch() const;
    // Copies the files unchanged to a table of the in-memory database. The table must be locked.
    void CopyToMemory(const std::string& newTableName);

    // Locks the record against other editors. Also takes the read lock, so that the caller can read
    // the record as it is now. Call ReadUnlockTable() afterwards.
    bool LockRecord(int recordToLock);
    void UnlockRecord(int recordToUnlock); // in a transaction it stays locked until the end
    void UnlockAll();
    bool RecordIsLocked(int recordNum) const { return FRecordLocks.Contains(recordNum); }

    // Prevents other users from writing any record, until UnlockTable().
    bool LockTable();
    void UnlockTable();
    bool TableIsLocked() const { return FTableLock; }

    // Lock and unlock a number from 1 to 1024, whose meaning the application defines. Return false
    // if they fail.
    bool LockSemaphore(int semaphoreToLock);
    bool UnlockSemaphore(int semaphoreToUnlock);

    bool HoldsLocks() const;
    // Releases the locks of a client that can't be reached. If the client comes back and changes a
    // record that it had locked, the change throws KARTEI_REMOTECOMMLOST until the client unlocks
    // the record. If it had locked the table or a semaphore, every change throws this error.
    void RevokeLocks();
    void CheckRecordLockNotLost(int recordNum) const;

    // Writes all changes, and the headers that have changed or are forced. In a transaction, writes
    // nothing, but marks forced headers as changed. A failed write is undone, except for an
    // exclusive table with many changes.
    void FlushBuffers(bool adjustBuffers, bool forceDataHeader, bool forceIndexHeader,
                      bool forceBlobHeader, bool forceOSFlush = false);
    void UpdateHeaderStamps(bool updateDataHeader, bool updateIndexHeader, bool updateBlobHeader);
    // Discards the cached blocks and their changes.
    void FreeBuffers(bool adjustBuffers, bool readHeaders, bool readIndexes);
    // Discards the cached blocks and rereads the headers, after a failed write to a shared table.
    void DiscardChanges();
    void FlushOSBuffers(); // writes through to the disk

    // The table's part in a transaction. The database manager holds the locks against other PCs.
    void StartTransaction();
    // Writes the changes of the tables. The transaction stays open until EndCommittedTransaction().
    // Returns false if there are no changes.
    static bool CommitTransaction(std::vector<TKarteiTableManager*> tables, bool forceFlush);
    void ReleaseTransactionLocks();
    void EndCommittedTransaction();
    void RollbackTransaction();
    // nullptr if the table needs no locks.
    TKarteiTableLockManager* TableLockManager() const { return FTableManagerLocks; }

    bool InTransaction() const override { return FInTransaction; }
    bool StrictChangeDetection() const override;
    bool ForceBufferFlush() const override;
    bool WrittenTo() const override { return FWrittenTo; }
    void SetWrittenTo(bool value) override { FWrittenTo = value; }
    void PrepareUnjournaledWrite() override;
    void HandleCacheMiss() override;
    void VerifyDigest(const TMD5Digest& value) override;
    void Encrypt(void* buffer, std::size_t size) override { FDataPassword->Encrypt(buffer, size); }
    void Decrypt(void* buffer, std::size_t size) override { FDataPassword->Decrypt(buffer, size); }

private:
    struct TTableFile {
        TKarteiBufferedFile& File;
        const std::string& Extension;
        const std::string& TempExtension;
        const std::string& BackupExtension;
    };

    std::array<TTableFile, 3> Files();
    bool HasBlobFile() const { return FDataFile.BlobFieldCount() > 0; }
    void AssignTableParams(bool deleteOnClose, bool isResultSet);
    void OpenFiles(bool doHeaderChecks);
    void OpenOrCreateIndexFile();
    bool IsIndexFileMissingOrCut();
    void FinishCrashedEmptying();
    void FinishEmptying();
    void CloseFiles();
    void DeleteIfExists(const std::string& fileName) const;
    std::string IndexBackupName(const TKarteiDatabaseManager& database) const;
    template <class TFind>
    TKarteiPasswordPtr RequirePassword(TFind find) const;

    bool PerformChangeDetection();
    template <class TAttempt>
    bool TryLock(TAttempt attempt) const;
    void ReleaseLocks();

    void FlushIfTooMuchForJournal();
    void FlushFiles();
    void UndoFailedWrite();
    bool HasUnwrittenChanges();
    static bool WriteChangesIfAny(std::vector<TKarteiTableManager*> tables, bool forceOSFlush);
    // Includes FDiscardCount: when changes are discarded, the file has an old stamp again.
    int Stamp(const TKarteiBufferedFile& file) const {
        return static_cast<int>(static_cast<unsigned>(file.LastUpdateStamp()) +
                                FDiscardCount * 65536u);
    }
    [[noreturn]] void Raise(TKarteiErrorCode errorCode) const;
    [[noreturn]] void RaiseLockLost() const;

    TKarteiDatabaseManager& FDatabaseManager;
    const std::string FTableName;
    int FUseCount = 0;
    int FSystemUseCount = 0;
    bool FIsOpen = false;
    bool FMarkedReadOnly = false;
    bool FWrittenTo = false;
    bool FInTransaction = false;
    bool FCacheIsStale = false;         // discarding it or rereading the headers has failed
    unsigned FDiscardCount = 0;         // how often changes were discarded
    bool FWriteHasFailed = false;       // the journal may still have to undo the write
    bool FMayBeUndone = false;          // another user may undo the last write: see TKarteiJournal
    bool FHasUnjournaledWrites = false; // writes without the journal that aren't flushed yet
    bool FIsWriting = false;            // between WriteLockTable and WriteUnlockTable
    int FMisses = 0;
    TKarteiPasswordPtr FDataPassword;

    TKarteiTableLockManager* FTableManagerLocks = nullptr;
    TKarteiRecordLocks FRecordLocks{FDataFile};
    std::set<int> FSemaphoreLocks;
    bool FTableLock = false;
    bool FTransactionTableLock = false;

    struct TLostLocks {
        std::set<int> Records;
        std::set<int> Semaphores;
        bool Table = false;
    };
    TLostLocks FLostLocks; // released without the client's knowledge

    TKarteiDataFile FDataFile;
    TKarteiIndexFile FIndexFile;
    TKarteiBlobFile FBlobFile;
};

} // namespace kartei
