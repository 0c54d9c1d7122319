// One user's view of a table: a position among the records, an active index with a range and
// filters, the records being edited and the open BLOBs.
//
// The database manager owns the cursor. Cursors of a database that show the same table share a
// table manager with the cached blocks and locks. One thread uses a cursor at a time.
//
// A record buffer is RecordSize bytes: TKarteiRecordHeader, then for each field a null flag and the
// value.
//
// In a remote session the cursor is a TKarteiRemoteCursor, whose virtual functions send requests to
// the server. Functions without a request throw KARTEI_REMOTEINVREQUEST there.
//
// Larger operations on cursors are in maintenance/TableWork.h and transfer/.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/cursor/Filter.h"
#include "engine/cursor/FilterKeys.h"
#include "engine/cursor/IndexKeys.h"
#include "engine/cursor/IndexTree.h"
#include "engine/fulltext/TextSettings.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineEvents.h"
#include "engine/session/SessionManager.h"
#include "engine/storage/BlobBuffer.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/SparseBitmap.h"

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace kartei {

class TKarteiExprToken;
class TKarteiProgress;
class TKarteiRemoteCursor;
class TKarteiTextIndex;

class TKarteiCursor : public TKarteiDatabaseUser, public TKarteiBlockReader {
public:
    explicit TKarteiCursor(TKarteiDatabaseManager& owner);
    ~TKarteiCursor() override;

    // Opening and closing (Cursor.cpp)

    // Moves to the first record of the primary index. If this fails, closes the cursor again.
    virtual void OpenCursor();
    virtual void CloseCursor(bool freeIfTemporary = false);
    void Reset() override; // closes, and deletes a temporary table

    // Settings for the next opening.
    bool Exclusive = false;
    bool ReadOnly = false; // opening also sets it if the files can't be written
    bool Temporary = false;
    bool SystemOpen = false;    // opened by the engine itself, not for a user
    bool ResultSet = false;     // the result of a query
    bool SourceTable = false;   // read by a query, in natural order
    bool CachedUpdates = false; // the table is a private copy for cached updates
    bool Repairing = false;
    bool AlteringStructure = false; // fields are found by number, not by position

    // The caller may change these at any time.
    bool SuppressRecordIDs = false;
    bool SuppressTriggers = false;
    bool SuppressFieldTrimming = false;
    bool KeepsAllRecords = false;         // AlterTable fails rather than lose a record
    bool NoCursorChangeDetection = false; // reads don't look for other users' changes
    int RecordsToRead = 1;                // per request to a server
    int ReadAheadRecords = 1;
    std::shared_ptr<void> CallbackRecordObject; // application data, released by closing
    std::shared_ptr<void> CacheCallbackRecordObject;

    // Closing the cursor removes these handlers.
    TKarteiProgressEvent OnProgress;
    TKarteiSteppedProgressEvent OnSteppedProgress;
    TKarteiLogEvent OnLog;
    TKarteiDataLostEvent OnDataLost;
    TKarteiCacheErrorEvent OnCacheError;

    const std::string& TableName() const { return FTableName; }
    void SetTableName(std::string_view value); // only while closed; strips folder and extension
    const std::string& ErrorTableName() const { return FErrorTableName; }
    void SetErrorTableName(std::string_view value);
    std::string ProperTableName() const { // the name for messages
        return FErrorTableName.empty() ? FTableName : FErrorTableName;
    }
    std::string ProperDatabaseName() const { return FDatabaseManager.ProperDatabaseName(); }

    TKarteiDatabaseManager& DatabaseManager() const { return FDatabaseManager; }
    TKarteiSessionManager& Session() const { return FDatabaseManager.Session(); }
    TKarteiEngineManager& Engine() const { return FDatabaseManager.Engine(); }
    TKarteiTableManager* TableManager() const { return FTableManager; } // null while closed
    virtual TKarteiRemoteCursor* Remote() { return nullptr; }           // null in a local session
    bool IsOpen() const { return FIsOpen; }
    bool MarkedReadOnly() const { return FMarkedReadOnly; } // by the files' attributes

    // Properties of the open table.
    int RecordSize() const { return FRecordSize; } // including computed fields
    int PhysicalRecordSize() const { return Data().RecordLength(); }
    int FieldCount() const { return static_cast<int>(FFieldDefinitions.size()); }
    int PhysicalFieldCount() const { return Data().FieldCount(); }
    int BlobFieldCount() const { return Data().BlobFieldCount(); }
    int TotalRecordCount() const { return Data().RecordCount(); }
    int PhysicalRecordsUsed() const { return Data().IOBlocksUsed(); } // including deleted records
    int PhysicalPagesUsed() const { return Index().IOBlocksUsed(); }
    int PhysicalBlocksUsed() const { return BlobFieldCount() ? Blob().IOBlocksUsed() : 0; }
    int IndexCount() const { return Index().IndexCount(); } // secondary indexes
    bool AutoPrimaryIndex() const { return Index().AutoPrimaryIndex(); }
    virtual bool InTransaction() const { return FTableManager->InTransaction(); }
    bool HasValidityChecks() const { return FHasValidityChecks; }
    bool HasDefaultValues() const { return FHasDefaultValues; }
    bool HasExpressionFields() const { return FHasExpressionFields; }
    bool HasAutoIncFields() const { return FHasAutoIncFields; }
    virtual std::int64_t TableSize() const; // 0 while closed
    std::uint8_t* CurrentRecordBuffer() {
        if (!FHasCurrentRecord) FetchCurrentRecord();
        return FCurrentRecord->Buffer();
    }

    // While the cursor is closed, these are read from the table's file.
    int LocaleID() const;
    int LastAutoIncID() const;
    virtual int LastRecordID() const; // the highest ID ever used; 0 if remote
    // New records get IDs above `value`. The table must be open exclusively.
    virtual void IncreaseLastRecordIDTo(int value);
    int BlobBlockSize() const;
    int IndexPageSize() const;
    int BlobBlockBufferSize() const { return BlobBlockSize() - BlockHeaderSize; }
    int IndexPageBufferSize() const { return IndexPageSize() - PageHeaderSize; }
    int UserMajorVersion() const;
    int UserMinorVersion() const;
    std::string VersionNum() const; // of the file format, "4.00"
    std::string Description() const;
    double LastUpdated() const; // days since 30 December 1899, local time
    bool Encrypted() const;
    std::string Password() const;

    // Each check throws the error named behind it.
    void CheckExclusive() const;   // KARTEI_NEEDEXCLACCESS
    void CheckNotReadOnly() const; // KARTEI_OSEACCES
    void CheckNotOpen() const;     // KARTEI_TABLEOPEN
    // Commits an open transaction, unless the table only contains a query's result.
    void CheckTransaction();
    [[noreturn]] void
    RaiseTableError(TKarteiErrorCode errorCode) const; // with the names of table and database

    // Other users' changes, and locks (Cursor.cpp)
    //
    // If a lock or a read finds other users' changes, the cursor updates its range, filters and
    // position. Exclusive cursors and those on read-only files need no locks.

    virtual void Refresh(); // shows other users' changes; the position stays
    // Reads the whole table into memory, which saves round trips on a network share. Refresh the
    // cursor first.
    virtual void PrefetchAll();
    // Copies the table's files unchanged into a table of the in-memory database.
    virtual void CopyToMemory(std::string_view newTableName);
    virtual void ForceRefresh();
    virtual void RefreshIfChanged();
    virtual void BeginTableRead(); // call before every read, then ReadUnlockTable
    virtual void ReadLockTable();
    void ReadUnlockTable(); // once for each BeginTableRead and ReadLockTable
    void WriteLockTable();
    void WriteUnlockTable();
    virtual void LockTable(); // keeps other users from writing until UnlockTable
    virtual void UnlockTable();
    virtual bool TableIsLocked() const { return FTableManager->TableIsLocked(); }
    virtual bool LockSemaphore(int number) { return FTableManager->LockSemaphore(number); }
    virtual bool UnlockSemaphore(int number) { return FTableManager->UnlockSemaphore(number); }

    virtual void FlushBuffers(bool forceFlush, bool adjustBuffers, bool forceDataHeader,
                              bool forceIndexHeader, bool forceBlobHeader);
    virtual void FlushOSBuffers() { FTableManager->FlushOSBuffers(); }
    void FreeBuffers(bool adjustBuffers, bool readHeaders, bool readIndexes);

    // These guards unlock at the end of the scope. Call Run to have errors of unlocking thrown:
    //     auto read = ReadAccess();  …  read.Run();

    // Hold this guard while you read pages, records or BLOB blocks. Locks the table once something
    // must be read from the disk. Guards may be nested.
    [[nodiscard]] auto ReadAccess() {
        BeginTableRead();
        return TKarteiScopeGuard([this] { ReadUnlockTable(); });
    }
    // Takes no lock inside a transaction, which has locked the table already.
    [[nodiscard]] auto WriteAccess() {
        const bool lock = !InTransaction();
        lock ? WriteLockTable() : RefreshIfChanged();
        return TKarteiScopeGuard([this, lock] {
            if (lock) WriteUnlockTable();
        });
    }
    [[nodiscard]] auto RecordAccess(int recordNumber) {
        LockRecord(recordNumber);
        return TKarteiScopeGuard([this, recordNumber] { UnlockRecord(recordNumber); });
    }
    // Restores the active index at the end of the scope, but not range, filters and position.
    [[nodiscard]] auto KeepIndex() {
        return TKarteiScopeGuard([this, indexPos = IndexPos()] { SelectIndexPos(indexPos); });
    }

    // Records (CursorRecords.cpp)

    static TKarteiRecordHeader RecordHeader(const std::uint8_t* record) {
        return LoadValue<TKarteiRecordHeader>(record);
    }
    static void SetRecordHeader(std::uint8_t* record, const TKarteiRecordHeader& header) {
        StoreValue(record, header);
    }

    void ClearRecord(std::uint8_t* record) const;
    void InitRecord(std::uint8_t* record); // empty, with default values
    void CheckRecordValidity(const std::uint8_t* record);
    void SetAutoIncFields(std::uint8_t* record, bool increment);
    void UpdateLastAutoIncID(const std::uint8_t* record);
    void SetRecordID(std::uint8_t* record, bool increment);
    TMD5Digest CalcRecordHash(const std::uint8_t* record);

    // Returns 0, or clears the buffer and returns KARTEI_BOF, KARTEI_EOF or KARTEI_NOCURRREC.
    // lockIt begins an edit, and throws KARTEI_KEYORRECDELETED if another user has changed the
    // record since the caller read it into the buffer.
    virtual int GetCurrentRecord(std::uint8_t* record, bool lockIt = false);
    virtual void AppendRecord(std::uint8_t* record, const TKarteiAppendOptions& options = {});
    virtual void ModifyRecord(std::uint8_t* record, const TKarteiModifyOptions& options = {});
    virtual void DeleteRecord(std::uint8_t* record, bool refreshFilter = true);
    virtual void CancelRecord();           // ends an edit
    void LockRecord(int recordToLock = 0); // 0: the current one
    virtual void UnlockRecord(int recordToUnlock);
    virtual bool RecordIsLocked() const;
    bool IsEditing() const { return FEditedRecord != 0; }
    // Throws KARTEI_KEYORRECDELETED if the current record has changed since the caller read it into
    // seenRecord (null: since the cursor read it).
    void BeginEdit(const std::uint8_t* seenRecord);
    // Deletes the record, and its keys in the first `count` indexes. The other indexes must not
    // have keys of this record.
    void RemoveRecordAndKeys(TKarteiRecord& record, int count);

    // Fields (CursorFields.cpp). GetField returns false for Null.

    bool GetField(int fieldNum, const std::uint8_t* record, void* value) const;
    void PutField(int fieldNum, std::uint8_t* record, const void* value, // nullptr stores Null
                  bool writeToExpressions = false, bool blobEmpty = false);
    bool GetPhysicalField(int fieldNum, const std::uint8_t* record, void* value) const;
    void PutPhysicalField(int fieldNum, std::uint8_t* record, const void* value,
                          bool blobEmpty = false);
    int GetBlobSignature(int fieldNum, const std::uint8_t* record, TKarteiNumbering) const;
    void PutBlobSignature(int fieldNum, std::uint8_t* record, int signature, TKarteiNumbering);
    void ResetBlobNull(int fieldNum, std::uint8_t* record, TKarteiNumbering);
    void CalcExpressionFields(std::uint8_t* record);

    // An unknown position, number or name throws KARTEI_OUTOFRANGE.
    const TKarteiFieldDefinition& GetFieldDefinition(int fieldNum) const;
    const TKarteiFieldDefinition& GetPhysicalFieldDefinition(int fieldNum) const;
    const TKarteiFieldDefinition& GetFieldDefinition(int fieldNum, TKarteiNumbering) const;
    const TKarteiFieldDefinition& GetFieldDefinitionByPos(int fieldIndex) const;
    const TKarteiFieldDefinition& GetFieldDefinitionByNumber(int fieldNum) const;
    const TKarteiFieldDefinition& GetFieldDefinitionByName(std::string_view nameOfField) const;
    int GetFieldPos(std::string_view nameOfField) const;
    bool FieldExists(std::string_view nameOfField) const;
    void UpdateFieldDefinitionByPos(int fieldIndex, const TKarteiFieldDefinition& definition);
    const TKarteiFieldDefinition& GetPhysicalFieldDefinitionByPos(int fieldIndex) const;
    const TKarteiFieldDefinition& GetPhysicalFieldDefinitionByNumber(int fieldNum) const;
    const TKarteiFieldDefinition&
    GetPhysicalFieldDefinitionByName(std::string_view nameOfField) const;
    int GetPhysicalFieldNumber(std::string_view nameOfField) const; // 0 when there is none
    void UpdatePhysicalFieldDefinitionByPos(int fieldIndex, const TKarteiFieldDefinition&);
    // Returns the table's field that the cursor shows under this name, or null.
    const TKarteiFieldDefinition*
    GetPhysicalFieldDefinitionForFieldName(std::string_view nameOfField) const;
    void SetFieldMapping(std::vector<TKarteiFieldDefinition> newFieldDefinitions);
    void SetDefaultFieldMapping();

    // BLOBs (CursorBlobs.cpp). A BLOB field holds the number of the first block or, while it is
    // open, the negated handle of its buffer.

    // Returns the size of the content.
    int OpenBlob(int fieldNum, std::uint8_t* record, TKarteiBlobMode mode,
                 TKarteiNumbering numbering = fnCursor, bool systemBlob = false);
    void FreeBlob(int fieldNum, std::uint8_t* record, TKarteiNumbering numbering = fnCursor,
                  bool systemBlob = false);
    // Returns the number of bytes copied.
    int GetBlob(int fieldNum, const std::uint8_t* record, int offset, void* buffer, int readBytes,
                TKarteiNumbering numbering = fnCursor);
    void PutBlob(int fieldNum, std::uint8_t* record, int offset, const void* buffer, int writeBytes,
                 TKarteiNumbering numbering = fnCursor);
    void TruncateBlob(int fieldNum, std::uint8_t* record, int newBytes,
                      TKarteiNumbering numbering = fnCursor);
    int GetBlobSize(int fieldNum, const std::uint8_t* record,
                    TKarteiNumbering numbering = fnCursor);
    bool ValidBlobHandle(int fieldNum, const std::uint8_t* record,
                         TKarteiNumbering numbering = fnCursor) const;
    TKarteiBlobBuffer& FindBlobBuffer(int handle) const; // throws KARTEI_INVALIDBLOBHANDLE
    const TKarteiHandleObjects<TKarteiBlobBuffer>& BlobBuffers() const { return FBlobBuffers; }
    void CancelAllBlobs(std::uint8_t* record);
    void FreeAllBlobs(bool forceFree); // without forceFree only those that the engine opened
    void CreateBlobCopies(std::uint8_t* record, TKarteiNumbering numbering = fnCursor);
    void ReleaseBlobHandles(std::uint8_t* record, TKarteiNumbering numbering);
    // Steps of writing a record
    void DeleteAllBlobs(std::uint8_t* record);
    void DropUnfinishedBlobs(std::uint8_t* record); // clears BLOBs without content in the file
    void CopyBlobBlocks(const std::uint8_t* source, std::uint8_t* dest, TKarteiNumbering);
    void UpdateBlobBlocks(std::uint8_t* record, bool reuseBlockNumbers, TKarteiNumbering);
    void UpdateBlobSignatures(std::uint8_t* record, TKarteiNumbering);
    bool WriteDirtyBlobs(); // returns whether there were any

    // Reading and bookmarks (CursorReading.cpp). These functions return the codes of
    // GetCurrentRecord. Buffers that aren't needed may be null.

    virtual int GetNextRecord(std::uint8_t* record);
    virtual int GetPriorRecord(std::uint8_t* record);
    // Fills `record` with a copy that can be appended as a new record.
    virtual int CloneCurrentRecord(std::uint8_t* record);
    // Read several records and their bookmarks. numRecords passes the wanted number, and returns
    // the number read.
    int ReadFirstRecordBlock(int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks) {
        return ReadRecordBlock({bsFirst}, numRecords, records, bookmarks);
    }
    int ReadNextRecordBlock(int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks) {
        return ReadRecordBlock({bsNext}, numRecords, records, bookmarks);
    }
    int ReadPriorRecordBlock(int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks) {
        return ReadRecordBlock({bsPrior}, numRecords, records, bookmarks);
    }
    int ReadLastRecordBlock(int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks) {
        return ReadRecordBlock({bsLast}, numRecords, records, bookmarks);
    }
    int ReadAbsoluteRecordBlock(int readOffset, int& numRecords, std::uint8_t* records,
                                std::uint8_t* bookmarks) {
        return ReadRecordBlock({bsAbsolute, readOffset}, numRecords, records, bookmarks);
    }
    // Begins with the bookmark's record if readOffset is 0, with the next one if it is 1.
    int ReadBookmarkRecordBlock(int readOffset, const std::uint8_t* bookmark, bool resetPosition,
                                int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks) {
        return ReadRecordBlock({bsBookmark, readOffset, bookmark, resetPosition}, numRecords,
                               records, bookmarks);
    }
    virtual void RefreshRecordBlock(int numRecords, std::uint8_t* records, std::uint8_t* bookmarks);
    // Adding and updating return whether the record was written, deleting returns the number of
    // deleted records. If a record fails, its header gets the error.
    virtual bool AddRecordBlock(const std::uint8_t* params, std::uint8_t* record,
                                std::uint8_t* bookmark);
    virtual bool UpdateRecordBlock(const std::uint8_t* params, std::uint8_t* record,
                                   std::uint8_t* bookmark);
    virtual int DeleteRecordBlock(int numRecords, std::uint8_t* records, std::uint8_t* bookmarks);

    int BookmarkSize() const { return IsPhysicalNavigation() ? 4 : KeySize(); }
    void GetBookmark(std::uint8_t* bookmark) const;
    void ClearBookmark(std::uint8_t* bookmark) const;
    // Returns whether the bookmark's record was found. With nearSet the nearest record is enough.
    virtual bool SetToBookmark(const std::uint8_t* bookmark, bool nearSet,
                               bool suppressChangeDetection = false);
    int CompareBookmarks(const std::uint8_t* first, const std::uint8_t* second) const;
    virtual void SetToCursor(TKarteiCursor& sourceCursor); // throws KARTEI_RECNOTFOUND
    // Moves a server's cursor to the position of its client's cursor. If that record is gone,
    // returns whether the cursor is now on the next record (dirForward) or the one before
    // (dirBackward).
    TKarteiDirection VerifyBookmarkPosition(std::span<const std::uint8_t> bookmark, bool wasBOF,
                                            bool wasEOF);

    // Moving (CursorNavigation.cpp)
    //
    // The cursor is on a record, before the first one (IsBOF), behind the last one (IsEOF), or has
    // no position (both).

    bool IsBOF() const { return FBOF; }
    bool IsEOF() const { return FEOF; }
    virtual int RecordNumber(); // from 1 within the range; 0 when there is no record
    int PhysicalRecordNumber() const;
    int RecordCount() const; // within range and filters

    virtual void SetToBegin();
    virtual void SetToEnd();
    virtual bool SetToRecordNumber(int value); // returns whether the record was reached
    // Makes the record the current one, but keeps the place in the index.
    void SetCurrentRecord(int recordNumber);

    // The steps of a move. After GotoFirst, GotoLast, MoveBy or SeekKey, call RefreshCurrentRecord
    // and VerifyCurrentRecord, both with the direction of the move.
    void GotoFirst();
    void GotoLast();
    void MoveBy(int count);
    // Returns whether the key was found. If not, only softSeek moves the cursor: to the next key
    // or, if there is none, to the last one with IsEOF set.
    bool SeekKey(const std::uint8_t* key, bool softSeek);
    void GotoPhysicalRecordOrNeighbour(
        int recordNumber); // if deleted, its neighbour; natural order only
    void RefreshCurrentRecord(TKarteiDirection direction = dirNone); // reads the record
    void VerifyCurrentRecord(TKarteiDirection direction = dirNone);  // skips filtered records
    // Moves back to the record in CurrentRecordBuffer after the index, the range or the filters
    // have changed. A cursor at BOF or EOF stays there unless ClearBofAndEof was called.
    virtual void RepositionCurrentRecord();
    void ClearBofAndEof() { FBOF = FEOF = false; }
    void SetEmptyPosition();
    const std::uint8_t* CurrentKey() const { return FCurrentKey; } // zeros when there is none

    // Runs a walk through the index:
    //     const bool found = Walk([&](TKarteiIndexTree& tree) { return bool(tree.Find(key)); });
    // If another user changes the table meanwhile, updates the cursor and runs the walk again from
    // the root. So the walk must not change anything before it has fetched its last page.
    template <class TWalk>
    auto Walk(TWalk walk, std::optional<int> otherIndexPos = {}) {
        for (CheckLocal();;) {
            try {
                TKarteiIndexTree tree(Index(), otherIndexPos ? Keys(*otherIndexPos) : Keys(), this);
                return walk(tree);
            } catch (const TKarteiRestart&) {
                RefreshStampsAndFilters();
            }
        }
    }

    // The active index (CursorNavigation.cpp)

    int IndexPos() const { return FIndexPos; }
    bool IsPhysicalNavigation() const { return FIndexPos == NaturalOrderPos; }
    std::string IndexName() const { return Keys().Definition().IndexName.Str(); }
    int KeySize() const { return Keys().KeySize(); }
    int KeyFieldCount() const { return Keys().KeyFieldCount(); }
    bool KeyCaseInsensitive() const { return Keys().Definition().KeyCaseInsensitive; }
    virtual void SetIndexPos(int value); // drops the range, keeps the current record
    void SelectIndexPos(int indexPos);   // doesn't update range, filters and position
    const TKarteiIndexKeys& Keys() const { return *FActiveKeys; }
    void GetKeyValues(const std::uint8_t* record, std::uint8_t* key) const {
        Keys().GetKeyValues(record, key);
    }
    int CompareKeys(const std::uint8_t* a, const std::uint8_t* b, int length) const {
        return Keys().CompareKeys(a, b, length);
    }

    // Tree() needs the write lock or exclusive use. Otherwise call Walk().
    const TKarteiIndexKeys& Keys(int indexPos) const;
    TKarteiIndexTree Tree(int indexPos) {
        CheckLocal();
        return {Index(), Keys(indexPos)};
    }
    void ResetIndexKeys(); // after definitions have changed

    // Finding (CursorFind.cpp)

    virtual bool Find(bool keyProvided, const std::uint8_t* buffer, int searchFieldCount,
                      bool isSoftSeek, int partialLength, std::uint8_t* newRecord);
    bool ExactFind(const std::uint8_t* record, std::uint8_t* newRecord);
    bool CompareFind(const std::uint8_t* record, int searchFieldCount);
    bool CompareCurrentRecordToKey(const std::uint8_t* key, int compareLength);
    virtual bool Locate(std::span<const std::uint16_t> fields, const std::uint8_t* record,
                        bool isCaseInsensitive, int lastPartialLength, std::uint8_t* newRecord);
    // Returns an index that begins with these fields.
    std::optional<int> IndexAvailableForFields(std::span<const std::uint16_t> fields,
                                               bool isCaseInsensitive, bool matchDescending) const;
    bool CompareIndexDefinitions(const TKarteiIndexDefinition& first,
                                 const TKarteiIndexDefinition& second, bool partialFieldsMatch,
                                 bool descendingFieldsMatch) const;
    // `begin` and `end` are keys if keysProvided is set, otherwise records. Null leaves the range
    // open at this end.
    virtual void SetRange(bool keysProvided, const std::uint8_t* begin, int beginFieldCount,
                          const std::uint8_t* end, int endFieldCount);
    virtual void ResetRange();
    void SetIndexName(std::string_view value); // throws KARTEI_INVALIDINDEXNAME
    bool IndexExists(std::string_view newName) const { return Index().IndexExists(newName); }

    // Range and filters (CursorSets.cpp)
    //
    // While filters are in effect or no index is active (natural order), the cursor stores the
    // numbers of the records that pass range and filters.

    bool RangeInEffect() const { return FRangeInEffect; }
    bool FiltersInEffect() const { return FFiltersInEffect; }
    double FilterExecutionTime() const { return FFilterExecutionTime; } // seconds, last activation

    void ActivateRange(const std::uint8_t* beginKey, const std::uint8_t* endKey); // complete keys
    void ClearRange();

    // Adds an inactive filter and returns its handle. For conditions see filter/CursorConditions.h.
    virtual int AddFilter(std::unique_ptr<TKarteiFilter> filter);
    int AddFilter(TKarteiFilterEvent onFilter, bool useExistingBitmaps);
    TKarteiOptimizeLevel CombinedFilterOptimizeLevel() const;
    TKarteiFilter& FindFilter(int filterHandle) const; // throws KARTEI_NOSUCHFILTER
    // The handle 0 means all filters.
    virtual void ActivateFilter(int filterHandle);
    virtual void DeactivateFilter(int filterHandle);
    virtual void DropFilter(int filterHandle);
    bool HasActiveCallbackFilter() const;

    // Find out again which records pass the range and the filters. The last two functions only
    // check the one record that this cursor has written or deleted.
    void RefreshRangeAndFilters();
    void RefreshRangeAndFilterUpdate(int recordUpdated, const std::uint8_t* record,
                                     const std::uint8_t* oldRecord);
    void RefreshRangeAndFilterDelete(int recordDeleted, const std::uint8_t* record);

    // Functions for the filters
    //
    // While the returned guard exists, other users' changes don't make the cursor evaluate its
    // filters again. The first read afterwards does this.
    [[nodiscard]] auto PostponeChanges() {
        return TKarteiScopeGuard([this, before = std::exchange(FRangeFilterUpdating, true)] {
            FRangeFilterUpdating = before;
        });
    }
    void ScanKeyRangeIntoBitmap(const std::uint8_t* beginKey, const std::uint8_t* endKey,
                                TKarteiSparseBitmap& bitmap);
    using TPasses = std::function<bool(const std::uint8_t* record, int recordNumber)>;
    // Sets `bitmap` to the records for which `passes` is true, or with withinBitmap removes the
    // others from it.
    void EvaluateFilterRecords(TKarteiSparseBitmap& bitmap, bool withinBitmap,
                               const TPasses& passes);
    void DropDeletedRecordBits(TKarteiSparseBitmap& bitmap);

    // Indexes (CursorIndexes.cpp)

    const TKarteiIndexDefinition& GetIndexDefinition(int indexPos) const {
        return Index().GetIndexDefinition(indexPos);
    }
    bool IsUniqueIndex(int indexPos) const { return GetIndexDefinition(indexPos).KeyUnique; }
    void SetIndexDefinition(int indexPos, const TKarteiIndexDefinition& definition);
    void UpdateIndexDefinition(int indexPos, const TKarteiIndexDefinition& definition);
    void AddPrimaryIndex(const TKarteiIndexDefinition& definition, bool suppressKeyViolation);
    void AddSecondaryIndex(const TKarteiIndexDefinition& definition, bool suppressKeyViolation);
    virtual void DeleteIndex(std::string_view deleteIndexName);
    void DeleteIndexByPos(int indexPos, bool addPrimaryIfNeeded, bool adjustIndexDefinitions);
    virtual void DeleteAllIndexes();
    void RebuildPrimaryIndex();
    [[noreturn]] void RaiseKeyViolation(int indexPos) const;
    // Fills an empty index. If the index is unique, leaves out records with a duplicate key, and
    // returns their numbers. The caller must delete these records. If suppressKeyViolation is
    // false, asks OnDataLost for permission, and throws without it.
    std::vector<int> BuildIndexAndFindDuplicates(int indexPos, bool suppressKeyViolation);
    void FreeIndexPages(int indexPos);

    // The full-text index with its settings, and the search for words, which needs no index.
    TKarteiTextIndex& TextIndex() const { return *FTextIndex; }

    // Whole tables (CursorTables.cpp)

    // The definition must be complete, and no table of that name may be open.
    void CreateFiles(const TKarteiTableDefinition& definition, bool leaveOpen);
    virtual void EmptyTable();
    void EmptyIndex();
    virtual TKarteiTextSettings ReadTextIndexSettings(); // TextIndex caches them
    virtual void RenameTable(std::string_view newTableName);
    virtual void DeleteTable();
    // Fills `header`, and returns the table's password. The cursor may be closed.
    virtual std::string GetDataHeader(TKarteiDataHeader& header) const;
    // Visits all records that the cursor shows, in their order, without moving it. Returns their
    // number.
    using TVisitRecord = std::function<void(int recordNumber, const std::uint8_t* record)>;
    int ReadShownRecords(TKarteiProgress& progress, const TVisitRecord& visit);

    // The copy of the table for cached updates (transfer/CachedUpdates.h). Deleted when this cursor
    // closes or its indexes change.
    struct TPrivateCopy {
        TKarteiCursor* Cursor = nullptr; // owned by Session
        std::unique_ptr<TKarteiSessionManager> Session;
    };
    TPrivateCopy PrivateCopy;

    // Storage (CursorStorage.cpp)

    TKarteiDataFile& Data() const { return FTableManager->DataFile(); }
    TKarteiIndexFile& Index() const { return FTableManager->IndexFile(); }
    TKarteiBlobFile& Blob() const { return FTableManager->BlobFile(); }

    // Returns null if another user has changed the table; the caller must then start over. Never
    // null under the write lock.
    TKarteiHeld<TKarteiRecord> GetTableRecord(int recordNumber,
                                              TKarteiDirection readAhead = dirNone);
    bool TryCopyTableRecord(int recordNumber,
                            std::uint8_t* record, // false if the table was changed
                            TKarteiDirection readAhead = dirNone);
    void ReadRecordInto(int recordNumber, std::uint8_t* record, // retries if the table was changed
                        TKarteiDirection readAhead = dirNone);
    TKarteiHeld<TKarteiRecord> TakeFreeRecordSlot();
    void FreeRecordSlot(TKarteiRecord& record); // marks it deleted

    // Returns null if another user has changed the table. For a BLOB, readAheadBlocks is the number
    // of its blocks still needed.
    TKarteiHeld<TKarteiBlock> GetTableBlock(int blockNumber, int readAheadBlocks = 1);
    TKarteiHeld<TKarteiBlock> AllocateBlobBlock();

    bool ReadLockTableForChanges() override;
    int CalcReadAheadRecords(int count, TKarteiDirection direction) override;
    int ReadAheadBlocks() const override { return FReadAheadBlocks; }

private:
    friend class TKarteiRemoteCursor;
    virtual void FetchCurrentRecord() {}
    // Throws for a remote cursor, since its table has no files.
    void CheckLocal() const {
        if (!FTableManager->IsOpen()) RaiseTableError(KARTEI_REMOTEINVREQUEST);
    }

    // Storage
    //
    // Like ReadAccess, but doesn't look for other users' changes.
    [[nodiscard]] auto KeepReadLock() {
        CheckLocal();
        FTableManager->ReadDepth++;
        return TKarteiScopeGuard([this] { ReadUnlockTable(); });
    }
    void ReadLockAndRefresh();
    void InitializeCursor(); // needs FTableManager
    void OpenOnAttachedTable(bool markedReadOnly);
    void CopyFieldDefinitions();
    void DetachTable();
    bool NeedsLocks() const { return !Exclusive && !FMarkedReadOnly; }
    TKarteiDataHeader Header() const;
    void BuildPrimaryIndexKeys();
    bool HasMissingKeys();
    void ResolveCrashedInserts();
    void ResolveCrashedInsertInFreeSlot();
    void ResolveCrashedInsert(TKarteiRecord& record);
    void CompleteAllIndexes();

    // Other users' changes
    void SynchLastUpdateStamps();
    bool PerformChangeDetection() const;
    void RefreshStampsAndFilters(); // during a read; keeps the position

    // Moving
    void SetCurrentPlace(const TKarteiIndexPlace& place); // clears BOF and EOF
    TKarteiIndexPlace CurrentPlace(TKarteiIndexTree& tree,
                                   TKarteiDirection& neighbourDirection) const;
    bool SkipHiddenKeys(TKarteiIndexTree& tree, TKarteiIndexPlace& place,
                        TKarteiDirection direction) const;
    TKarteiIndexPlace FindShownRecord(TKarteiIndexTree& tree, const std::uint8_t* key,
                                      TKarteiDirection direction) const;
    void GotoFirstInDirection(TKarteiDirection direction);
    void GotoSequenceNumber(int value);
    bool GotoFilterKey(int index);
    void UpdateFilterKeyPos();
    bool MoveByFilterKeys(TKarteiDirection direction, int count);
    bool MoveByKeys(TKarteiDirection direction, int count);
    bool StepPhysical(TKarteiDirection direction, int count);
    void RepositionPhysical();
    TKarteiDirection RepositionOrGotoNeighbour();
    TKarteiDirection RepositionByKey(const std::uint8_t* key);
    bool RestoreBofOrEof();
    bool SkipHiddenRecords(TKarteiDirection direction);

    // Range and filters
    static constexpr int MaxFilterCount = 64;
    void CalcRangeBounds();
    bool KeyInRange(const std::uint8_t* key) const;
    bool HasActiveFilter() const;
    int RegisterFilter(std::unique_ptr<TKarteiFilter> filter);
    void UnregisterFilter(const TKarteiFilter& filter);
    void UpdateFiltersInEffect();
    std::vector<TKarteiFilter*> FiltersOf(int filterHandle) const;
    void UpdateFilterBitmap(TKarteiFilter& filter);
    void UpdateFilterBitmaps(const std::vector<TKarteiFilter*>& filters);
    void CombineFilterBitmaps();
    void BuildFilterKeys();
    void UpdateDependentFilters(const TKarteiFilter* changedFilter);
    void RefreshAfterFilterRemoval();
    void UpdateShownRecords();
    bool VerifyRangeAndFilters(int recordNumber, const std::uint8_t* record);
    bool ReadAndTestRecord(int recordNumber, std::uint8_t* record, const TPasses& passes);
    bool FilterKeysInUse() const { return !FFilterKeys.Empty() && FFilterKeyIndexPos == FIndexPos; }

    // Finding
    struct TSearch {
        TKarteiKey Key; // only the first Length bytes are compared
        int Length = 0;
        int FieldCount = 0;    // complete fields
        int PartialLength = 0; // characters of the next field
    };
    TSearch MakeSearch(bool keyProvided, const std::uint8_t* buffer, int fieldCount,
                       int partialLength) const;
    void CopyOrBuildKey(bool keyProvided, const std::uint8_t* buffer, std::uint8_t* key) const;
    bool Matches(const TSearch& search, const std::uint8_t* key) const;
    bool MatchesButForCase(const TSearch& search, const std::uint8_t* key) const;
    TKarteiIndexPlace FindMatch(TKarteiIndexTree& tree, const TSearch& search) const;
    int LocateByIndex(int indexPos, int fieldCount, const std::uint8_t* record,
                      int lastPartialLength);
    int FindRecordByValues(std::span<const std::uint16_t> fields, const std::uint8_t* record,
                           bool isCaseInsensitive, int lastPartialLength);
    bool HasSameValues(std::span<const std::uint16_t> fields, const std::uint8_t* a,
                       const std::uint8_t* b, bool isCaseInsensitive, int lastPartialLength);
    bool HasSameValue(const TKarteiFieldDefinition& field, const std::uint8_t* a,
                      const std::uint8_t* b, bool isCaseInsensitive, int partialLength);
    bool GotoRecord(int recordNumber);
    void MakeRangeKey(bool keyProvided, const std::uint8_t* buffer, int fieldCount, bool isEnd,
                      std::uint8_t* key) const;

    // Reading
    enum TBlockKind { bsFirst, bsNext, bsPrior, bsLast, bsAbsolute, bsBookmark };
    struct TBlockStart {
        TBlockKind Kind;
        int Offset = 0;
        const std::uint8_t* Bookmark = nullptr;
        bool ResetPosition = false;
    };
    virtual int ReadRecordBlock(const TBlockStart& start, int& numRecords, std::uint8_t* records,
                                std::uint8_t* bookmarks);
    bool Step(TKarteiDirection direction);
    void CopyCurrentRecord(std::uint8_t* record, std::uint8_t* bookmark);
    void ClearSlot(std::uint8_t* record, std::uint8_t* bookmark) const;
    void CopyFieldUnlessAutoInc(int fieldIndex, std::uint8_t* record);
    int ReadForward(bool withCurrent, int& numRecords, std::uint8_t* records,
                    std::uint8_t* bookmarks);
    int ReadBackward(int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks);
    static void PutRecordResult(std::uint8_t* record, TKarteiRecordStatus status, int code);
    void MarkAsAlreadyDeleted(std::uint8_t* record);
    template <class TWork>
    static bool RunAndMarkFailure(std::uint8_t* record, TWork work);
    void SetFieldsFromParams(const std::uint8_t* params, std::uint8_t* record);

    // Records
    void CheckUniqueKeys(const std::uint8_t* record, const std::uint8_t* oldRecord);
    void ForgetEditedRecord();
    void GotoForChange(int number);
    void CheckNotChanged(const TKarteiRecordHeader& seenHeader, bool blobsDiffer = false);
    bool BlobsDiffer(const std::uint8_t* a, const std::uint8_t* b) const;
    void FireRecordTrigger(TKarteiTriggerType type, int recordNumber, std::uint8_t* record);
    template <class TWrite>
    void WriteOrAskToRetry(TKarteiErrorType type, int recordNumber, std::uint8_t* record,
                           TWrite write);
    void CopyToScratchRecord(const std::uint8_t* record);
    void CopyScratchToCurrent();
    void InsertRecord(std::uint8_t* record, const TKarteiAppendOptions& options, bool& canRetry);
    void UpdateRecord(const std::uint8_t* record, const TKarteiModifyOptions& options,
                      bool isLocked, bool& canRetry);
    void EraseRecord(int number, const std::uint8_t* seenRecord, bool refreshFilter,
                     bool& canRetry);
    void RepositionAfterUpdate(int recordNumber, const std::uint8_t* oldRecord);
    template <class TUndo>
    auto UndoOnFailure(TUndo undo);
    bool WriteAndFreeBlobs(std::uint8_t* record);
    void StoreNewRecord(bool withKeys);
    void StoreChangedRecord(int number);
    int FEditedRecord = 0; // its number, 0 if none; FLastRecord has its old state

    // Fields and BLOBs
    friend void SetFieldExpressions(TKarteiCursor&, std::vector<std::shared_ptr<TKarteiExprToken>>);
    friend const TKarteiExprToken* FieldExpression(const TKarteiCursor&,
                                                   const TKarteiFieldDefinition&);
    friend TKarteiBytes ReadBlobContent(TKarteiCursor&, const TKarteiFieldDefinition&,
                                        const std::uint8_t*);
    std::vector<std::shared_ptr<TKarteiExprToken>> FFieldExpressions; // of computed fields
    void PlaceExpressionFields();
    int AddBlobBuffer(std::unique_ptr<TKarteiBlobBuffer> blob);
    void FreeBlob(const TKarteiFieldDefinition& field, std::uint8_t* record);
    virtual void RemoveBlobBuffer(int handle);
    virtual TKarteiBlobBuffer& OpenClosedBlob(int fieldNum, std::uint8_t* record,
                                              TKarteiBlobMode mode, TKarteiNumbering numbering,
                                              bool systemBlob);
    virtual TKarteiBytes ReadClosedBlob(const TKarteiFieldDefinition& field,
                                        const std::uint8_t* record);
    template <class TChange>
    void ChangeBlobIfWritable(int fieldNum, std::uint8_t* record, TKarteiNumbering numbering,
                              TChange change);
    std::vector<int> FBlobsToWrite; // handles, for the record being written

    // Indexes
    TKarteiIndexDefinition VerifyAndCompleteIndex(const TKarteiIndexDefinition& definition,
                                                  bool isPrimary);
    virtual void AddIndex(const TKarteiIndexDefinition& definition, bool isPrimary,
                          bool suppressKeyViolation);
    template <class TChange, class TAfterChange>
    void ChangeIndexes(int indexPosToSelect, TChange change, TAfterChange afterChange);
    void ConfirmDuplicateRemoval(int indexPos, std::size_t count);
    void DeleteDuplicateRecords(int indexPos, const std::vector<int>& recordNumbers);
    void ResetToIndex(int indexPos);

    void VisitShownRecords(const std::function<void(int recordNumber)>& visit);

    TKarteiDatabaseManager& FDatabaseManager;
    std::shared_ptr<TKarteiTextIndex> FTextIndex;
    TKarteiTableManager* FTableManager = nullptr;
    std::string FTableName;
    std::string FErrorTableName;
    bool FIsOpen = false;
    bool FOpenedBySystem = false;
    bool FMarkedReadOnly = false;

    // The table manager's stamps when this cursor last looked for changes.
    int FLastDataUpdateStamp = 0;
    int FLastIndexUpdateStamp = 0;
    int FLastBlobUpdateStamp = 0;

    std::unique_ptr<TKarteiRecord> FCurrentRecord;
    bool FHasCurrentRecord = true;                 // false: not yet read from the server
    std::unique_ptr<TKarteiRecord> FLastRecord;    // the edited record before its edit
    std::unique_ptr<TKarteiRecord> FScratchRecord; // being written
    std::unique_ptr<TKarteiRecord> FHashRecord;

    std::vector<TKarteiFieldDefinition> FFieldDefinitions;
    int FRecordSize = 0;
    bool FHasValidityChecks = false;
    bool FHasDefaultValues = false;
    bool FHasExpressionFields = false;
    bool FHasAutoIncFields = false;
    bool FCalculatingFields = false;

    TKarteiHandleObjects<TKarteiBlobBuffer> FBlobBuffers{256};
    int FReadAheadBlocks = 1;
    int FReadNumber = 0;     // the record that is being read
    int FReadAheadNext = 0;  // the record after the last read-ahead
    int FReadAheadCount = 1; // records in the last read-ahead

    // The active index. FIndexKeys has an entry for each index, created at its first use.
    int FIndexPos = NaturalOrderPos;
    const TKarteiIndexKeys FNaturalOrder;
    const TKarteiIndexKeys* FActiveKeys = &FNaturalOrder;
    mutable std::array<std::unique_ptr<TKarteiIndexKeys>, IndexDefinitionCount> FIndexKeys;

    // The cursor's position.
    bool FBOF = false;
    bool FEOF = false;
    int FSequenceNumber = 0;  // in the whole index; 0 when there is no current key
    int FCurRecordNumber = 0; // in the data file
    int FCurrentPage = 0;     // page number of the current key's leaf
    int FCurKeyCounter = 0;   // the current key's place in the leaf
    int FPlaceStamp = 0;      // LastIndexUpdateStamp() when the place was stored
    // The direction in which the cursor has moved to a neighbour, because another user has deleted
    // the current record. ReadUnlockTable() sets it to dirNone again.
    TKarteiDirection FNeighbourDirection = dirNone;
    TKarteiKey FCurrentKey;

    // The range: its first and last key, and the sequence numbers of its first and last record. If
    // one of the numbers is 0, the range is empty.
    bool FRangeInEffect = false;
    TKarteiKey FBeginBuffer;
    TKarteiKey FEndBuffer;
    int FBeginSequenceNumber = 0;
    int FEndSequenceNumber = 0;

    bool FFiltersInEffect = false;
    TKarteiHandleObjects<TKarteiFilter> FFilterHandles{MaxFilterCount};
    std::vector<TKarteiFilter*> FFilters; // in the order of evaluation
    TKarteiSparseBitmap FRangeBitmap;
    TKarteiSparseBitmap FFilterBitmap; // records that pass range and filters
    int FFilterRecordCount = 0;
    TKarteiFilterKeys FFilterKeys;
    int FFilterKeyIndexPos = NaturalOrderPos; // the index of FFilterKeys
    int FFilterKeyPos = 0;
    double FFilterExecutionTime = 0;
    bool FRangeFilterUpdating = false;
};

} // namespace kartei
