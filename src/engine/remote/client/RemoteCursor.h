// A cursor on a table of a server, where another cursor does the work.
//
// The client itself handles fields, keys, conditions in text form and the contents of open BLOBs.
// Its table manager has the table's headers and definitions, but no files.
//
// Requests contain the client's position, which is the valid one. The server's cursor may be
// elsewhere, because it has read ahead or its last reply was lost.
#pragma once

#include "engine/cursor/BlobSlot.h"
#include "engine/cursor/Cursor.h"
#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/client/RemoteTable.h"

namespace kartei {

class TKarteiRemoteCursor final : public TKarteiCursor {
public:
    explicit TKarteiRemoteCursor(TKarteiDatabaseManager& owner);
    ~TKarteiRemoteCursor() override;
    TKarteiRemoteCursor* Remote() override { return this; }

    // Requests (RemoteCursor.cpp). Each request begins with the cursor's number. Callbacks go to
    // the cursor's events.

    int RemoteID(); // the first call creates the server's cursor
    template <class... T>
    TKarteiUnpacker Call(TKarteiCall call, const T&... values) {
        RestoreServerIndexAndFilters();
        return Send(std::move(call), Packer().Pack(RemoteID(), values...));
    }
    template <class... T>
    TKarteiUnpacker CallWithPosition(TKarteiCall call, const T&... values) {
        return Call(std::move(call), FState.Position, values...);
    }
    template <class... T>
    TKarteiUnpacker Ask(TKarteiCall call, const T&... values) const {
        return const_cast<TKarteiRemoteCursor*>(this)->Call(std::move(call), values...);
    }
    void UnpackState(TKarteiUnpacker& reply);
    void UnpackState(TKarteiUnpacker&& reply) { UnpackState(reply); }
    void TableChanged() { FTable->Changes++; } // call it before a request that writes

    // Opening and closing

    void OpenCursor() override;
    void CloseCursor(bool freeIfTemporary = false) override;
    // Opens this cursor on an SQL statement's result, which is a table in the database databaseID.
    void OpenResult(TKarteiUnpacker& reply, int databaseID);
    void UnpackResultFields(TKarteiUnpacker& reply);
    // Call this after the SQL statement has run again. Drops BLOBs, filters and range.
    void ResetForNewResult(TKarteiUnpacker& reply);

    // Moving and reading

    // Rereads the record if this session has changed anything or StrictChangeDetection is set.
    void RefreshIfChanged() override;
    void Refresh() override;
    void ForceRefresh() override { Refresh(); }
    void BeginTableRead() override { RefreshIfChanged(); }
    void ReadLockTable() override { Refresh(); }
    void PrefetchAll() override {}
    void SetToBegin() override { SetToEdge(REQUEST_SETTOBEGIN); }
    void SetToEnd() override { SetToEdge(REQUEST_SETTOEND); }
    int RecordNumber() override { return FState.RecordNumber; }
    bool SetToRecordNumber(int value) override;
    bool SetToBookmark(const std::uint8_t* bookmark, bool nearSet,
                       bool suppressChangeDetection) override;
    void SetToCursor(TKarteiCursor& sourceCursor) override;
    void RepositionCurrentRecord() override {} // the server repositions its own cursor
    int GetNextRecord(std::uint8_t* record) override { return Step(dirForward, record); }
    int GetPriorRecord(std::uint8_t* record) override { return Step(dirBackward, record); }
    bool Find(bool keyProvided, const std::uint8_t* buffer, int searchFieldCount, bool isSoftSeek,
              int partialLength, std::uint8_t* newRecord) override;
    bool Locate(std::span<const std::uint16_t> fields, const std::uint8_t* record,
                bool isCaseInsensitive, int lastPartialLength, std::uint8_t* newRecord) override;

    // Index, range and filters (RemoteSets.cpp)

    void SetIndexPos(int indexPos) override;
    void SetRange(bool keysProvided, const std::uint8_t* begin, int beginFieldCount,
                  const std::uint8_t* end, int endFieldCount) override;
    void ResetRange() override;
    using TKarteiCursor::AddFilter;
    int AddFilter(std::unique_ptr<TKarteiFilter> filter) override;   // called for each record
    int AddCondition(std::unique_ptr<TKarteiExprToken> filterTokens, // with resolved columns
                     const TKarteiFilterOptions& options);
    void ActivateFilter(int filterHandle) override;
    void DeactivateFilter(int filterHandle) override {
        DeactivateOrDropFilter(filterHandle, false);
    }
    void DropFilter(int filterHandle) override { DeactivateOrDropFilter(filterHandle, true); }

    // Records and locks (RemoteRecords.cpp). AppendRecord() and ModifyRecord() ignore all options
    // except RefreshFilter and UnlockIt.

    int GetCurrentRecord(std::uint8_t* record, bool lockIt) override;
    int CloneCurrentRecord(std::uint8_t* record) override;
    // Writes the new record's number into `record`, or 0 if range or filters hide the record.
    void AppendRecord(std::uint8_t* record, const TKarteiAppendOptions& options) override;
    void ModifyRecord(std::uint8_t* record, const TKarteiModifyOptions& options) override;
    void DeleteRecord(std::uint8_t* record, bool refreshFilter) override;
    void CancelRecord() override;
    void UnlockRecord(int recordToUnlock) override;
    bool RecordIsLocked() const override {
        return FTable->RecordLocks.contains(FState.PhysicalRecordNumber);
    }
    void LockTable() override;
    void UnlockTable() override;
    bool TableIsLocked() const override { return FTable->TableLock; }
    bool LockSemaphore(int number) override {
        return Call({REQUEST_LOCKSEMAPHORE}, number).Get<bool>();
    }
    bool UnlockSemaphore(int number) override {
        return Call({REQUEST_UNLOCKSEMAPHORE}, number).Get<bool>();
    }
    bool InTransaction() const override { return DatabaseManager().InTransaction(); }
    void FlushBuffers(bool forceFlush, bool adjustBuffers, bool forceDataHeader,
                      bool forceIndexHeader, bool forceBlobHeader) override {
        Call({REQUEST_FLUSHBUFFERS}, forceFlush, adjustBuffers, forceDataHeader, forceIndexHeader,
             forceBlobHeader);
    }
    void FlushOSBuffers() override { Call({REQUEST_FLUSHOSBUFFERS}); }

    void RefreshRecordBlock(int numRecords, std::uint8_t* records,
                            std::uint8_t* bookmarks) override;
    bool AddRecordBlock(const std::uint8_t* params, std::uint8_t* record,
                        std::uint8_t* bookmark) override {
        return AddOrUpdateRecord(REQUEST_ADDRECORDBLOCK, params, record, bookmark);
    }
    bool UpdateRecordBlock(const std::uint8_t* params, std::uint8_t* record,
                           std::uint8_t* bookmark) override {
        return AddOrUpdateRecord(REQUEST_UPDATERECORDBLOCK, params, record, bookmark);
    }
    int DeleteRecordBlock(int numRecords, std::uint8_t* records, std::uint8_t* bookmarks) override;

    // Whole tables and indexes (RemoteTables.cpp)

    void CreateTable(const TKarteiTableDefinition& definition, bool overwriteExisting);
    void AlterTable(const TKarteiTableDefinition& definition, bool suppressBackups);
    bool RepairTable(bool verifyOnly, bool fixBlobSignatures, bool forceIndexRebuild);
    void UpgradeTable();
    void OptimizeTable(std::string_view indexName, bool suppressBackups);
    void CopyTable(std::string_view databaseName, std::string_view tableName, bool copyIndexes,
                   bool copyData);
    TKarteiBytes SaveToStream(TKarteiStreamMode mode);
    void LoadFromStream(std::span<const std::uint8_t> source, TKarteiStreamMode mode);
    std::string GetDataHeader(TKarteiDataHeader& header) const override;
    std::int64_t TableSize() const override;
    int LastRecordID() const override { return 0; }
    void IncreaseLastRecordIDTo(int) override { CheckExclusive(); }
    void EmptyTable() override;
    void RenameTable(std::string_view newTableName) override;
    void DeleteTable() override;
    void CopyToMemory(std::string_view) override { RaiseTableError(KARTEI_REMOTEINVREQUEST); }
    TKarteiTextSettings ReadTextIndexSettings() override;
    void DeleteIndex(std::string_view indexName) override;
    void DeleteAllIndexes() override;

private:
    struct TRange {
        TKarteiBytes Begin, End;
        int BeginFieldCount = 0, EndFieldCount = 0;

        static auto Items(auto& self) {
            return ItemsOf(self.Begin, self.BeginFieldCount, self.End, self.EndFieldCount);
        }
    };

    TKarteiPacker Packer() const { return TKarteiPacker(FSession.RemoteEngineVersion()); }
    TKarteiUnpacker Send(TKarteiCall call, const TKarteiPacker& body);
    // Runs a request that opens or locks something on the server. If the reply is lost, sends
    // releaseRequest later.
    TKarteiUnpacker AcquireOnServer(TKarteiRequestCode releaseRequest,
                                    const std::function<TKarteiUnpacker()>& request);
    void AttachReceivedTable(TKarteiUnpacker& reply, std::shared_ptr<TKarteiRemoteTable> table);
    void DetachTable();
    void AcceptServerState(TKarteiCursorState state);
    void FetchCurrentRecord() override;
    void UnpackRecord(TKarteiUnpacker& reply, bool becomesCurrent, std::uint8_t* copy);
    unsigned Changes() const { return FTable->Changes + FSession.Changes(); }
    // Moves the server's cursor to the client's position, for requests that don't contain it.
    void SyncServerPosition();
    void SetToEdge(TKarteiRequestCode code) { UnpackState(Call({code})); }
    int Step(TKarteiDirection direction, std::uint8_t* record);

    void RestoreServerIndexAndFilters();
    TKarteiUnpacker CallChangingFilters(const std::function<TKarteiUnpacker()>& request);
    void PackFilterOptions(TKarteiPacker& out, bool useExisting, bool calculateCosts) const;
    int RegisterFilter(std::unique_ptr<TKarteiFilter> filter, int remoteID);
    bool RecordPassesFilters(const TKarteiFilterQuestion& question);
    void DeactivateOrDropFilter(int filterHandle, bool drop);

    void ForgetEdit();
    int AppendedRecordNumberIfVisible(const std::uint8_t* record);
    int ReadRecordBlock(const TBlockStart& start, int& numRecords, std::uint8_t* records,
                        std::uint8_t* bookmarks) override;
    bool AddOrUpdateRecord(TKarteiRequestCode code, const std::uint8_t* params,
                           std::uint8_t* record, std::uint8_t* bookmark);

    // BLOBs (RemoteBlobs.cpp). Each BLOB that is open on the client is also open on the server.
    TKarteiBlobBuffer& OpenClosedBlob(int fieldNum, std::uint8_t* record, TKarteiBlobMode mode,
                                      TKarteiNumbering numbering, bool systemBlob) override;
    TKarteiBytes ReadClosedBlob(const TKarteiFieldDefinition& field,
                                const std::uint8_t* record) override;
    void RemoveBlobBuffer(int handle) override;
    TKarteiBlobBuffer& AddReceivedBlob(const TKarteiFieldDefinition& field, TBlobSlot slot,
                                       TKarteiBytes content, std::uint8_t* record);
    std::vector<TKarteiBlobBuffer*> ChangedBlobs(const std::uint8_t* record) const;
    TKarteiBytes RecordForServer(const std::uint8_t* record) const;
    std::uint16_t StoredFieldPos(const TKarteiFieldDefinition& blobField) const;
    void PackChangedBlobs(TKarteiPacker& out, const std::uint8_t* record) const;
    void SendChangedBlobs(const std::uint8_t* record);
    void UpdateWrittenBlobs(const std::uint8_t* record, int recordNumber);
    void FetchClonedBlobs(std::uint8_t* record);

    void AddIndex(const TKarteiIndexDefinition& definition, bool isPrimary,
                  bool suppressKeyViolation) override;
    void ChangeIndexes(const std::function<TKarteiUnpacker()>& request,
                       const std::function<void()>& changeDefinitions);

    TKarteiRemoteSession& FSession;
    int FRemoteID = 0;
    std::shared_ptr<TKarteiRemoteTable> FTable;
    std::unique_ptr<TKarteiTableManager> FOwnTableManager;

    TKarteiCursorState FState;
    unsigned FSeenChanges = 0;
    bool FServerPositionDiffers = false;
    TKarteiUnpacker FReadAhead; // unread records of a reply
    TKarteiDirection FReadAheadDirection = dirNone;

    TRange FRange;
    std::map<int, int> FFilterIDs; // filter numbers on the server, by handle
    std::vector<int> FFiltersToDrop;
    std::exception_ptr FFilterFailure; // rethrown after the server's reply
    bool FSetsInDoubt = false;         // the server's index, range or filters may differ
};

// Creates a closed cursor, in a remote session a TKarteiRemoteCursor.
TKarteiCursor& NewCursor(TKarteiDatabaseManager& database);

} // namespace kartei
