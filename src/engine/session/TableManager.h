// One open table: its files, its locks, and what a transaction has changed in it.
//
// All cursors of a database on the table share the one table manager that the database manager
// keeps for them. Headers, definitions, counters, records, pages and BLOB blocks are reached
// through its three files, under the read or the write lock. One thread uses it at a time.
//
// Everything read stays in memory until a lock that is newly taken shows that another PC, or
// another session of this program, has written the table since. Whoever has had to
// fetch many blocks one by one gets the rest of the data and index file at once, and so reads on
// without asking again, whatever others write meanwhile.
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
    // The name without folder and extension. The table is neither opened nor created yet.
    TKarteiTableManager(TKarteiDatabaseManager& owner, std::string tableName);
    ~TKarteiTableManager(); // drops a transaction and closes the files
    TKarteiTableManager(const TKarteiTableManager&) = delete;
    TKarteiTableManager& operator=(const TKarteiTableManager&) = delete;

    TKarteiDatabaseManager& DatabaseManager() const { return FDatabaseManager; }
    TKarteiDataFile& DataFile() { return FDataFile; }
    TKarteiIndexFile& IndexFile() { return FIndexFile; }
    TKarteiBlobFile& BlobFile() { return FBlobFile; } // open only with BLOB fields
    const TKarteiDataFile& DataFile() const { return FDataFile; }
    const TKarteiIndexFile& IndexFile() const { return FIndexFile; }
    const TKarteiBlobFile& BlobFile() const { return FBlobFile; }

    const std::string& TableName() const { return FTableName; }
    std::string ProperTableName() const override; // for messages
    std::string ProperDatabaseName() const override;

    // Set before the table is opened or created.
    std::string ErrorTableName; // messages show it instead of the table's name
    bool Exclusive = false;     // nobody else has the table open, so it needs no locks
    bool Temporary = false;     // has the extensions of temporary tables and goes with its last use
    bool ResultSet = false;     // of a query: takes no part in transactions
    bool ReadOnly = false;      // afterwards also true when its files can't be written

    bool IsOpen() const { return FIsOpen; }
    int UseCount() const { return FUseCount; } // cursors, without those of the engine
    bool InUse() const { return FUseCount + FSystemUseCount > 0; }
    bool MarkedReadOnly() const { return FMarkedReadOnly; } // by an attribute of its files
    bool Encrypted() const { return FDataFile.Encrypted(); }
    std::string Password() const { return FDataPassword ? FDataPassword->Text() : ""; }
    // There are records, but the index file was missing, so no index shows them. Whoever rebuilds
    // the primary index asks again under the write lock, since another PC may have done it.
    bool MissingIndex() const;

    // For cursors to see whether the table was changed since they last looked. Only a difference
    // means something.
    int LastDataUpdateStamp() const { return Stamp(FDataFile); }
    int LastIndexUpdateStamp() const { return Stamp(FIndexFile); }
    int LastBlobUpdateStamp() const { return Stamp(FBlobFile); }

    // The database manager opens, creates and closes tables; these are its steps. A system open is
    // the engine's own and no user. The table closes with the last one outside a transaction, and
    // stays open where the database keeps its tables open.
    void OpenTable(bool systemOpen, bool doHeaderChecks);
    void CloseTable(bool freeIfTemporary, bool systemOpen);
    // For its first user, exclusively. Replaces a table of that name that nobody has open.
    // A temporary table can stay on disk after its first use, to be opened or renamed.
    void CreateTable(const TKarteiTableDefinition& definition, bool deleteOnClose,
                     bool isResultSet);
    void DeleteTable();
    // Into that database. With the extensions of backup copies older copies are replaced.
    void RenameTable(TKarteiDatabaseManager& newDatabaseManager, const std::string& newTableName,
                     bool backupExtensions);

    // For tables that are open exclusively.
    // All or nothing. The definitions stay, and fillIndex can store something in the empty index.
    void EmptyTable(const std::function<void()>& fillIndex = [] {});
    void EmptyIndex();
    void UpdateDataHeader(const TKarteiTableSettings& settings);
    // A copy of the index file in the folder of another database, and back from there.
    void InternalBackupIndex(TKarteiDatabaseManager& tempDatabaseManager);
    void InternalRestoreIndex(TKarteiDatabaseManager& tempDatabaseManager, bool removeOnly,
                              bool removeBackup);

    struct TValidHeaders {
        bool Data = true;
        bool Index = true;
        bool Blob = true;
    };
    void CheckHeaders(); // raises KARTEI_HEADERCORRUPT
    // One line for each fault. They are mended unless verifyOnly.
    TValidHeaders RepairHeaders(const TKarteiLogEvent& log, bool verifyOnly);

    // Locks. Where the result is a bool it tells that others have changed the table: what was
    // cached is gone, and cursors must find their place again. Locks that fail raise, and then
    // nothing new is held. An exclusive or read-only table needs none and grants all.

    bool ReadLockTable();
    void ReadUnlockTable(); // nothing when it isn't held
    // Nobody has written the table since the last lock. Asks the file without one.
    bool IsUnchanged();
    // In a transaction without changes: somebody has taken back what was written before it.
    bool IsTakenBack();
    int ReadDepth = 0;     // reads that are under way: the outermost one gives the lock back
    bool WriteLockTable(); // never while this table manager holds the read lock
    void WriteUnlockTable();

    // A new piece of work begins: what the last one had to fetch says nothing about it.
    void ForgetMisses() { FMisses = 0; }
    // The data and the index file at once, under a lock; unless they are here, or too large.
    void ReadWhole();
    bool IsReadWhole() const;
    // The files as they are, for a table of that name in the in-memory database; under a lock.
    void CopyToMemory(const std::string& newTableName);

    // Keeps other editors off the record. The read lock is held as well afterwards, so that the
    // record can be read as it is now; the caller gives it back with ReadUnlockTable.
    bool LockRecord(int recordToLock);
    void UnlockRecord(int recordToUnlock); // in a transaction it stays locked until the end
    void UnlockAll();
    bool RecordIsLocked(int recordNum) const { return FRecordLocks.Contains(recordNum); }

    // Keeps others from writing any record, until UnlockTable.
    bool LockTable();
    void UnlockTable();
    bool TableIsLocked() const { return FTableLock; }

    // Numbers from 1 to 1024 that the application gives a meaning. True when the lock was taken.
    bool LockSemaphore(int semaphoreToLock);
    bool UnlockSemaphore(int semaphoreToUnlock);

    bool HoldsLocks() const;
    // The holder can't be reached, and is in nobody's way any more. When he comes back he learns it
    // from KARTEI_REMOTECOMMLOST at his next change: of a record whose lock is gone, or of any one
    // after a lost table lock or semaphore. It ends with his unlocking.
    void GiveUpLocks();
    void CheckRecordLock(int recordNum) const;

    // Writes what was changed, with the headers that are forced or changed, whole or not at all;
    // only for bulk work in exclusive use that doesn't hold. In a transaction it only marks the
    // headers, and nothing is written before the commit.
    void FlushBuffers(bool adjustBuffers, bool forceDataHeader, bool forceIndexHeader,
                      bool forceBlobHeader, bool forceOSFlush = false);
    void UpdateHeaderStamps(bool updateDataHeader, bool updateIndexHeader, bool updateBlobHeader);
    // Forgets what is cached, also changes.
    void FreeBuffers(bool adjustBuffers, bool readHeaders, bool readIndexes);
    // Back to what the files hold, after a write to a shared table has failed.
    void ForgetChanges();
    void FlushOSBuffers(); // on to the disk itself

    // The table's part in a transaction of the database, which holds the locks between PCs.
    void StartTransaction();
    // Writes the changes of all these tables as one; the transaction goes on. False without any.
    static bool CommitTransaction(std::vector<TKarteiTableManager*> tables, bool forceFlush);
    void ReleaseTransactionLocks(); // those kept for the records that it has written
    void EndTransaction();          // after the commit
    void RollbackTransaction();
    // None for tables that need no locks.
    TKarteiTableLockManager* TableLockManager() const { return FTableManagerLocks; }

    bool InTransaction() const override { return FInTransaction; }
    bool StrictChangeDetection() const override;
    bool ForceBufferFlush() const override;
    bool WrittenTo() const override { return FWrittenTo; }
    void SetWrittenTo(bool value) override { FWrittenTo = value; }
    void PrepareDirectWrite() override;
    void CountMiss() override;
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
    void OpenIndexFile();
    bool IndexFileIsMissing();
    void FinishEmptying();
    void CutOldBlocks();
    void CloseFiles();
    void DeleteIfExists(const std::string& fileName) const;
    std::string IndexBackupName(const TKarteiDatabaseManager& database) const;
    template <class TFind>
    TKarteiPasswordPtr FindPassword(TFind find) const;

    bool PerformChangeDetection();
    template <class TAttempt>
    bool TryLock(TAttempt attempt) const;
    void ReleaseLocks();

    void WriteBulkDirectly();
    void FlushFiles();
    void SettleFailedWrite();
    bool HasChanges();
    static bool WriteChanges(std::vector<TKarteiTableManager*> tables, bool forceOSFlush);
    // Forgetting changes sets the stamp back, yet cursors must see a difference.
    int Stamp(const TKarteiBufferedFile& file) const {
        return static_cast<int>(static_cast<unsigned>(file.LastUpdateStamp()) +
                                FForgottenChanges * 65536u);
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
    bool FCacheIsStale = false;     // dropping it and reading the headers again didn't succeed
    unsigned FForgottenChanges = 0; // how many times
    bool FWriteHasFailed = false;   // and the journal may still have to take it back
    bool FMayBeTakenBack = false;   // the last write, by others: see TKarteiJournal::IsEndFlushed
    bool FHasDirectWrites = false;  // that went past the journal and aren't flushed yet
    bool FIsWriting = false;        // between WriteLockTable and WriteUnlockTable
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
    TLostLocks FLostLocks; // given up behind their holder's back

    TKarteiDataFile FDataFile;
    TKarteiIndexFile FIndexFile;
    TKarteiBlobFile FBlobFile;
};

} // namespace kartei
