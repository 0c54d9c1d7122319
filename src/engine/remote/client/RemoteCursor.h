// The remote side of a cursor. The server has a cursor of its own, does the work there, and tells
// where that one stands afterwards. The operations are those of TKarteiCursor, which owns this
// object and calls it in place of its own work.
//
// What needs no table stays the cursor's: fields, keys, conditions in text form, the contents of
// open BLOBs. For that it gets a table manager without files, with the headers and definitions.
//
// The position that counts is the one here. Requests carry it, and the server goes there first: it
// may have read ahead, or made a move whose reply was lost.
#pragma once

#include "engine/cursor/BlobSlot.h"
#include "engine/cursor/Cursor.h"
#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/client/RemoteTable.h"

namespace kartei {

class TKarteiRemoteCursor {
public:
    explicit TKarteiRemoteCursor(TKarteiCursor& cursor);
    ~TKarteiRemoteCursor();
    TKarteiRemoteCursor(const TKarteiRemoteCursor&) = delete;

    // Requests (RemoteCursor.cpp). They begin with the cursor's number; its events serve the
    // callbacks

    int RemoteID(); // the server makes its cursor when this is first asked
    template <class... T>
    TKarteiUnpacker Call(TKarteiCall call, const T&... values) {
        Realign();
        return Send(std::move(call), Packer().Pack(RemoteID(), values...));
    }
    template <class... T>
    TKarteiUnpacker CallHere(TKarteiCall call, const T&... values) { // the position comes next
        return Call(std::move(call), FState.Position, values...);
    }
    void TakeState(TKarteiUnpacker& reply);
    void TakeState(TKarteiUnpacker&& reply) { TakeState(reply); }
    const TKarteiCursorState& State() const { return FState; }
    void TableChanged() { FTable->Changes++; } // before a request that writes

    // Opening and closing

    void OpenCursor();
    void CloseCursor();
    // A closed cursor becomes the result of a statement, whose table lies in the database with that
    // number. The server closes and frees its own with the statement.
    void OpenResult(TKarteiUnpacker& reply, int databaseID);
    void TakeResultFields(TKarteiUnpacker& reply);
    void ResultChanged(TKarteiUnpacker& reply); // executed anew: no BLOBs, filters or range

    // Moving and reading

    void FetchCurrentRecord(); // into the cursor's buffer, unless it is there
    void RefreshIfChanged();   // by this session; with strict change detection by anybody
    void Refresh();
    void SetToEdge(TKarteiDirection edge);
    bool SetToRecordNumber(int value);
    bool SetToBookmark(const std::uint8_t* bookmark, bool nearSet, bool suppressChangeDetection);
    void SetToCursor(TKarteiCursor& sourceCursor);
    int Step(TKarteiDirection direction, std::uint8_t* record);
    bool Find(bool keyProvided, const std::uint8_t* buffer, int searchFieldCount, bool isSoftSeek,
              int partialLength, std::uint8_t* newRecord);
    bool Locate(std::span<const std::uint16_t> fields, const std::uint8_t* record,
                bool isCaseInsensitive, int lastPartialLength, std::uint8_t* newRecord);

    // Index, range and filters (RemoteSets.cpp)

    void SetIndexPos(int indexPos);
    void SetRange(bool keysProvided, const std::uint8_t* begin, int beginFieldCount,
                  const std::uint8_t* end, int endFieldCount);
    void ResetRange();
    int AddFilter(std::unique_ptr<TKarteiFilter> filter); // the server asks it about each record
    int AddFilter(const TKarteiExprToken& condition, const TKarteiFilterOptions& options);
    void ActivateFilter(int filterHandle);
    void DeactivateFilter(int filterHandle, bool drop);

    // Records and locks (RemoteRecords.cpp). Of the options only those about filters and the lock
    // reach the server

    int GetCurrentRecord(std::uint8_t* record, bool lockIt);
    int CloneCurrentRecord(std::uint8_t* record);
    // A record that range or filters hide gets the number 0: the server doesn't tell its own.
    void AppendRecord(std::uint8_t* record, const TKarteiAppendOptions& options);
    void ModifyRecord(std::uint8_t* record, const TKarteiModifyOptions& options);
    void DeleteRecord(std::uint8_t* record, bool refreshFilter);
    void CancelRecord();
    void UnlockRecord(int recordNumber);
    bool RecordIsLocked() const {
        return FTable->RecordLocks.contains(FState.PhysicalRecordNumber);
    }
    void LockTable();
    void UnlockTable();
    bool TableIsLocked() const { return FTable->TableLock; }

    template <class... T> // the values are those before the number of records
    int ReadBlock(TKarteiRequestCode code, int& numRecords, std::uint8_t* records,
                  std::uint8_t* bookmarks, const T&... values) {
        if (code == REQUEST_READNEXTRECORDBLOCK || code == REQUEST_READPRIORRECORDBLOCK)
            BringServerHere();
        return TakeBlock(Call({code}, values..., numRecords), numRecords, records, bookmarks);
    }
    void RefreshBlock(int numRecords, std::uint8_t* records, std::uint8_t* bookmarks);
    int WriteBlock(TKarteiRequestCode code, const std::uint8_t* params, std::uint8_t* record,
                   std::uint8_t* bookmark);
    int DeleteBlock(int numRecords, std::uint8_t* records, std::uint8_t* bookmarks);

    // BLOBs (RemoteBlobs.cpp). Each one that is open here is open on the server too

    int OpenBlob(int fieldNum, std::uint8_t* record, TKarteiBlobMode mode,
                 TKarteiNumbering numbering, bool systemBlob);
    void FreeBlob(const TKarteiBlobBuffer& blob); // never raises
    TKarteiBytes ReadBlobContent(const TKarteiFieldDefinition& field, const std::uint8_t* record);

    // Whole tables and indexes (RemoteTables.cpp)

    std::string GetDataHeader(TKarteiDataHeader& header);
    TKarteiTextSettings TextSettings();
    void CreateTable(const TKarteiTableDefinition& definition, bool overwriteExisting);
    void AlterTable(const TKarteiTableDefinition& definition, bool suppressBackups);
    bool RepairTable(bool verifyOnly, bool fixBlobSignatures, bool forceIndexRebuild);
    void UpgradeTable();
    void OptimizeTable(std::string_view indexName, bool suppressBackups);
    void EmptyTable();
    void CopyTable(std::string_view databaseName, std::string_view tableName, bool copyIndexes,
                   bool copyData);
    TKarteiBytes SaveToStream(TKarteiStreamMode mode);
    void LoadFromStream(std::span<const std::uint8_t> source, TKarteiStreamMode mode);
    void AddIndex(const TKarteiIndexDefinition& definition, bool isPrimary,
                  bool suppressKeyViolation);
    void DeleteIndex(std::string_view indexName);
    void DeleteAllIndexes();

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
    // Runs a request that takes something. When its reply is lost, that is given back.
    TKarteiUnpacker Taking(TKarteiRequestCode giveBack,
                           const std::function<TKarteiUnpacker()>& request);
    void TakeTable(TKarteiUnpacker& reply, std::shared_ptr<TKarteiRemoteTable> table);
    void ForgetTable();
    void SetState(TKarteiCursorState state);
    void TakeCurrentRecord(TKarteiUnpacker& reply, bool isValid, std::uint8_t* copy);
    unsigned Changes() const { return FTable->Changes + FSession.Changes(); }
    void BringServerHere(); // for requests that don't carry the position

    void Realign();
    TKarteiUnpacker ChangeSets(const std::function<TKarteiUnpacker()>& request);
    void PackFilterOptions(TKarteiPacker& out, bool useExisting, bool calculateCosts) const;
    int KeepFilter(std::unique_ptr<TKarteiFilter> filter, int remoteID);
    bool Passes(const TKarteiFilterQuestion& question);

    void ForgetEdit();
    int NumberOfAppended(const std::uint8_t* record);
    int TakeBlock(TKarteiUnpacker reply, int& numRecords, std::uint8_t* records,
                  std::uint8_t* bookmarks);

    TKarteiBlobBuffer& AddBlobBuffer(const TKarteiFieldDefinition& field, TBlobSlot slot,
                                     TKarteiBytes content, std::uint8_t* record);
    std::vector<TKarteiBlobBuffer*> ChangedBlobs(const std::uint8_t* record) const;
    TKarteiBytes ForServer(const std::uint8_t* record) const; // with the server's handles
    std::uint16_t StoredPosition(const TKarteiFieldDefinition& field) const;
    void PackChangedBlobs(TKarteiPacker& out, const std::uint8_t* record) const;
    void SendChangedBlobs(const std::uint8_t* record);
    void BlobsWritten(const std::uint8_t* record, int recordNumber);
    void FetchClonedBlobs(std::uint8_t* record);

    void ChangeIndexes(const std::function<TKarteiUnpacker()>& request,
                       const std::function<void()>& changeDefinitions);

    TKarteiCursor& FCursor;
    TKarteiRemoteSession& FSession;
    int FRemoteID = 0;
    std::shared_ptr<TKarteiRemoteTable> FTable; // these two while it is open
    std::unique_ptr<TKarteiTableManager> FTableManager;

    TKarteiCursorState FState;
    unsigned FSeenChanges = 0;
    bool FHasCurrentRecord = false;
    bool FServerIsElsewhere = false;
    TKarteiUnpacker FReadAhead; // the records of a reply that are still to come
    TKarteiDirection FReadAheadDirection = dirNone;
    int FEditedRecord = 0;

    TRange FRange;
    std::map<int, int> FFilterIDs; // by handle
    std::vector<int> FFiltersToDrop;
    std::exception_ptr FFilterFailure; // kept until the server has come to an end
    bool FSetsInDoubt = false;         // the server's index, range or filters may be others
};

} // namespace kartei
