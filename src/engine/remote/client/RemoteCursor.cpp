/*
 * Lets a cursor whose table lies on a server behave like a local one. Moves send requests, and
 * AcceptServerState() spreads the returned state over the fields and the data header that the
 * inherited code reads. Two flags link both sides: FHasCurrentRecord tells whether the record
 * buffer belongs to that state, and FServerPositionDiffers whether the server's cursor may stand
 * elsewhere, which SyncServerPosition() settles. FSeenChanges shows whether the session has
 * changed the table since the last reply, so that records read ahead are outdated.
 */
#include "engine/remote/client/RemoteCursor.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ExprPacking.h"

namespace kartei {

// The owner's session must be remote, because its Remote() is dereferenced here. NewCursor()
// chooses the class accordingly.
TKarteiRemoteCursor::TKarteiRemoteCursor(TKarteiDatabaseManager& owner)
    : TKarteiCursor(owner), FSession(*owner.Session().Remote()) {
    FHasCurrentRecord = false;
}

TKarteiRemoteCursor::~TKarteiRemoteCursor() {
    // The guards run in reverse order: first CloseCursor(), then the detaching of a table that is
    // still open, and last the release of the server's cursor.
    const TKarteiScopeGuard free([this] {
        if (FRemoteID == 0) return;
        FSession.SetFilter(FRemoteID, nullptr);
        if (!ResultSet) FSession.ReleaseOnServer(REQUEST_FREECURSOR, FRemoteID);
    });
    const TKarteiScopeGuard forget([this] { // also if CloseCursor() fails
        if (IsOpen()) DetachTable();
    });
    const TKarteiScopeGuard close([this] { CloseCursor(); });
}

TKarteiCursor& NewCursor(TKarteiDatabaseManager& database) {
    if (database.Session().Remote())
        return database.AddCursor(std::make_unique<TKarteiRemoteCursor>(database));
    return database.AddCursor(std::make_unique<TKarteiCursor>(database));
}

// Requests

int TKarteiRemoteCursor::RemoteID() {
    // The server's cursor is created when its handle is first needed. 0 means that there is none
    // yet.
    if (FRemoteID == 0)
        FRemoteID = FSession.Ask<int>(REQUEST_CREATECURSOR, DatabaseManager().RemoteID);
    return FRemoteID;
}

// If a callback filter throws during the request, the server has wrong filter results. FSetsInDoubt
// then makes the next request set the filters again.
TKarteiUnpacker TKarteiRemoteCursor::Send(TKarteiCall call, const TKarteiPacker& body) {
    // Such a nested request goes out as it is, without this cursor's callbacks, and its failure
    // leaves the flags below alone.
    if (FSession.IsAnswering()) return FSession.SendReceive(call, body);
    const bool asksFilter = HasActiveCallbackFilter();
    call.NeverRepeat |= asksFilter;
    call.CursorID = FRemoteID;
    call.Callbacks.OnProgress = OnProgress;
    call.Callbacks.OnSteppedProgress = OnSteppedProgress;
    call.Callbacks.OnLog = OnLog;
    if (!call.Callbacks.OnDataLost) call.Callbacks.OnDataLost = OnDataLost;

    TKarteiScopeGuard failed([&] {
        // After a failure nobody knows whether the server has moved. The exchange below also
        // clears the stored exception, so that the next request doesn't throw it again.
        FServerPositionDiffers = true;
        FSetsInDoubt |=
            std::exchange(FFilterFailure, nullptr) || (asksFilter && !FSession.Connected());
    });
    TKarteiUnpacker reply = FSession.SendReceive(call, body);
    // A filter's exception is thrown only now that the reply has been received, so it can't be
    // taken for the reply to the next request.
    if (FFilterFailure) std::rethrow_exception(FFilterFailure);
    failed.Dismiss();
    return reply;
}

TKarteiUnpacker
TKarteiRemoteCursor::AcquireOnServer(TKarteiRequestCode releaseRequest,
                                     const std::function<TKarteiUnpacker()>& request) {
    // If the connection breaks during the request, the server may already have done it, although
    // no reply came. The release is therefore queued.
    TKarteiScopeGuard lost([&] {
        if (FRemoteID != 0 && !FSession.Connected())
            FSession.QueueRelease(releaseRequest, FRemoteID);
    });
    TKarteiUnpacker reply = request();
    lost.Dismiss();
    return reply;
}

void TKarteiRemoteCursor::UnpackState(TKarteiUnpacker& reply) {
    FServerPositionDiffers = true; // stays true if the reply is invalid
    AcceptServerState(reply.Get<TKarteiCursorState>());
    FReadAhead = {};
    FServerPositionDiffers = FHasCurrentRecord = false;
    FSeenChanges = Changes();
}

void TKarteiRemoteCursor::AcceptServerState(TKarteiCursorState state) {
    // Everything is checked before anything changes, so an invalid state leaves the old one in
    // place. The bookmark's size must match because it is copied into FCurrentKey, and INT32_MAX
    // is refused because 1 is added below: 100 records used make 101 the next ending record.
    if (std::ssize(state.Position.Bookmark) != BookmarkSize() || state.PhysicalRecordsUsed < 0 ||
        state.PhysicalRecordsUsed == INT32_MAX)
        FSession.Raise(KARTEI_UNCOMPRESS);
    FState = std::move(state);
    FBOF = FState.Position.IsBOF;
    FEOF = FState.Position.IsEOF;
    std::ranges::copy(FState.Position.Bookmark, FCurrentKey.Bytes);

    TKarteiDataHeader header;
    Data().GetHeader(header);
    header.NextEndingRecord = FState.PhysicalRecordsUsed + 1;
    header.LastAutoIncID = FState.LastAutoIncID;
    header.LastUpdated = FState.LastUpdated - LastUpdatedShift;
    header.RecordCount = FState.TotalRecordCount;
    Data().SetHeader(header);

    FCurRecordNumber = FState.PhysicalRecordNumber;
    // With 40 visible records the sequence runs from 1 to 40. With none, both ends are 0.
    FFilterRecordCount = FEndSequenceNumber = FState.RecordCount;
    FBeginSequenceNumber = FState.RecordCount > 0;
}

void TKarteiRemoteCursor::UnpackRecord(TKarteiUnpacker& reply, bool becomesCurrent,
                                       std::uint8_t* copy) {
    // The item is taken from the reply even if nobody wants the record, because in a read-ahead
    // reply the next entry follows it.
    const std::span<const std::uint8_t> record = reply.NextItem();
    if (std::ssize(record) != RecordSize()) FSession.Raise(KARTEI_UNCOMPRESS);
    if (copy) std::ranges::copy(record, copy);
    if (!becomesCurrent) return;
    std::ranges::copy(record, FCurrentRecord->Buffer());
    FHasCurrentRecord = true;
}

// Opening and closing

void TKarteiRemoteCursor::OpenCursor() {
    if (IsOpen()) return;
    TKarteiUnpacker reply = AcquireOnServer(REQUEST_CLOSECURSOR, [&] {
        return Call({REQUEST_OPENCURSOR}, TableName(), Exclusive, ReadOnly);
    });
    // From here on the cursor is open on the server and must be closed there if attaching fails.
    TKarteiScopeGuard close([&] { FSession.ReleaseOnServer(REQUEST_CLOSECURSOR, FRemoteID); });
    AttachReceivedTable(reply, FSession.Table(DatabaseManager().RemoteID, TableName()));
    close.Dismiss();
}

void TKarteiRemoteCursor::AttachReceivedTable(TKarteiUnpacker& reply,
                                              std::shared_ptr<TKarteiRemoteTable> table) {
    // A reply without an image relies on the one that the shared table object already has. If
    // neither exists, the reply is invalid.
    if (TKarteiTableImage::ComesNext(reply)) table->Image = TKarteiTableImage::Unpack(reply);
    const auto [state, indexPos] = reply.Get<TKarteiCursorState, std::uint8_t>();
    if (!table->Image || (indexPos != NaturalOrderPos && indexPos >= table->Image->Indexes.size()))
        FSession.Raise(KARTEI_UNCOMPRESS);

    FOwnTableManager = std::make_unique<TKarteiTableManager>(DatabaseManager(), TableName());
    table->Image->PutInto(*FOwnTableManager);
    FTable = std::move(table);
    FTable->UseCount++;
    // UseCount is raised now, so any later failure has to go through DetachTable().
    TKarteiScopeGuard forget([&] { DetachTable(); });
    FTableManager = FOwnTableManager.get();
    TKarteiCursor::OpenOnAttachedTable(FTable->Image->MarkedReadOnly);
    SelectIndexPos(indexPos);
    AcceptServerState(state);
    FSeenChanges = Changes();
    forget.Dismiss();
}

// If the server can't write the table's changes, this throws, and the cursor stays open. If the
// connection is lost, the cursor closes.
void TKarteiRemoteCursor::CloseCursor(bool) {
    if (!IsOpen()) return;
    if (!ResultSet) FSession.ReleaseOnServer(REQUEST_CLOSECURSOR, FRemoteID);
    DetachTable();
}

void TKarteiRemoteCursor::DetachTable() {
    ForgetEdit();
    if (--FTable->UseCount == 0) FTable->TableLock = false;
    FTable.reset();
    TKarteiCursor::DetachTable();
    // Must come after the inherited DetachTable(), since FTableManager points to this object.
    FOwnTableManager.reset();
    FState = {};
    FReadAhead = {};
    FFilterIDs.clear();
    FFiltersToDrop.clear();
    FHasCurrentRecord = FServerPositionDiffers = FSetsInDoubt = false;
}

void TKarteiRemoteCursor::OpenResult(TKarteiUnpacker& reply, int databaseID) {
    const auto identity = reply.Get<TKarteiCursorIdentity>();
    SetTableName(identity.TableName);
    // The result has its own handle on the server. The filter registered under the old handle is
    // removed.
    FSession.SetFilter(std::exchange(FRemoteID, identity.Handle), nullptr);
    Exclusive = identity.Exclusive;
    Temporary = identity.Temporary;
    ResultSet = true;
    SourceTable = identity.SourceTable;
    // A result that is a source table shares the session's object for that table. Any other gets
    // one for itself.
    AttachReceivedTable(reply, identity.SourceTable ? FSession.Table(databaseID, identity.TableName)
                                                    : std::make_shared<TKarteiRemoteTable>());
}

void TKarteiRemoteCursor::UnpackResultFields(TKarteiUnpacker& reply) {
    std::vector<TKarteiFieldDefinition> fields;
    std::vector<std::shared_ptr<TKarteiExprToken>> expressions;
    for (int count = reply.Get<std::uint16_t>(); count > 0; count--) {
        auto& field = fields.emplace_back(reply.Get<TKarteiFieldDefinition>());
        // The server's number means nothing here. Expressions received below are counted from 1,
        // so the first gets 1, and 0 stays for a field without one.
        field.ExpressionTokens = 0;
        if (!field.ExpressionField) {
            CheckReceivedField(field, PhysicalRecordSize());
            continue;
        }
        TKarteiBytes packed;
        reply.Unpack(SizedBlock(packed));
        auto expression = UnpackExprTokens(packed, ExprNumberingOf(reply.PeerVersion()));
        if (!expression) continue;
        expressions.push_back(std::move(expression));
        field.ExpressionTokens = static_cast<std::int32_t>(expressions.size());
    }
    SetFieldExpressions(*this, std::move(expressions));
    SetFieldMapping(std::move(fields));
    FHasCurrentRecord = false;
}

void TKarteiRemoteCursor::ResetForNewResult(TKarteiUnpacker& reply) {
    ForgetEdit();
    FBlobBuffers.FreeObjects();
    FFilters.clear();
    FFilterHandles.FreeObjects();
    FFilterIDs.clear();
    FFiltersToDrop.clear();
    FRangeInEffect = FSetsInDoubt = false;
    UpdateFiltersInEffect();
    UnpackState(reply);
}

// Moving and reading

// At BOF or EOF, requests the first or last record by its bookmark. Doesn't send IsBOF or IsEOF,
// since the server would then return no record.
void TKarteiRemoteCursor::FetchCurrentRecord() {
    if (FHasCurrentRecord) return;
    const TKarteiPosition& position = FState.Position;
    if (!position.IsBOF && !position.IsEOF) GetCurrentRecord(nullptr, false);
    if (FHasCurrentRecord) return;
    // Cleared before the request, so that an empty table or a failed request doesn't leave the
    // former record in the buffer.
    ClearRecord(FCurrentRecord->Buffer());
    if (position.IsBOF && position.IsEOF) return;
    TKarteiUnpacker reply = Call({REQUEST_GETCURRECORD}, TKarteiPosition{position.Bookmark},
                                 TKarteiBytes(RecordSize()), false);
    // The server now stands on a record, while this cursor remains at BOF or EOF. The state in the
    // reply is therefore read only to get to the record behind it.
    FServerPositionDiffers = true;
    reply.Get<std::uint16_t, TKarteiCursorState>();
    UnpackRecord(reply, true, nullptr);
}

void TKarteiRemoteCursor::SyncServerPosition() {
    RestoreServerIndexAndFilters();
    if (FServerPositionDiffers) GetCurrentRecord(nullptr, false);
}

void TKarteiRemoteCursor::RefreshIfChanged() {
    if (FSession.IsAnswering()) return;
    if (FSeenChanges != Changes() || Session().StrictChangeDetection)
        GetCurrentRecord(nullptr, false);
}

// TableChanged() makes the session's other cursors on the table refresh too.
void TKarteiRemoteCursor::Refresh() {
    TableChanged();
    UnpackState(CallWithPosition({REQUEST_REFRESH}));
}

bool TKarteiRemoteCursor::SetToRecordNumber(int value) {
    UnpackState(Call({REQUEST_SETTORECNO}, value));
    // The server may have ended up on another record, whose state is then already accepted.
    return FState.RecordNumber == value;
}

bool TKarteiRemoteCursor::SetToBookmark(const std::uint8_t* bookmark, bool nearSet,
                                        bool suppressChangeDetection) {
    TKarteiUnpacker reply = Call({REQUEST_SETTOBOOKMARK}, std::span(bookmark, BookmarkSize()),
                                 nearSet, suppressChangeDetection);
    const bool found = reply.Get<bool>();
    UnpackState(reply);
    return found;
}

void TKarteiRemoteCursor::SetToCursor(TKarteiCursor& sourceCursor) {
    // Rejects a cursor of another session, which the server couldn't find.
    if (&sourceCursor.Session() != &Session()) FSession.Raise(KARTEI_REMOTEINVREQUEST);
    TKarteiRemoteCursor& source = *sourceCursor.Remote();
    // The source's position travels with the request, but its index and filters must already be in
    // effect on the server.
    source.RestoreServerIndexAndFilters();
    UnpackState(CallWithPosition({REQUEST_SETTOCURSOR}, source.RemoteID(), source.FState.Position));
}

int TKarteiRemoteCursor::Step(TKarteiDirection direction, std::uint8_t* record) {
    // One reply can hold several entries of status, state and record. If RecordsToRead is 10, one
    // request can serve ten steps in the same direction. A step the other way, or a change to the
    // table, discards the rest.
    if (FReadAhead.RemainingSize() == 0 || direction != FReadAheadDirection ||
        FSeenChanges != Changes()) {
        FReadAhead = CallWithPosition(
            {direction == dirForward ? REQUEST_GETNEXTRECORD : REQUEST_GETPRIORRECORD},
            std::max(RecordsToRead, 1));
        FReadAheadDirection = direction;
        FSeenChanges = Changes();
    }
    FServerPositionDiffers = true;
    // If an entry turns out to be invalid, the cursor returns to its state before the step and
    // gives up the remaining entries. FServerPositionDiffers stays true, because the server has
    // already moved.
    TKarteiScopeGuard restoreState([&, before = FState] {
        FReadAhead = {};
        AcceptServerState(before);
    });
    const int status = FReadAhead.Get<std::uint16_t>();
    const int numberBefore = FState.PhysicalRecordNumber;
    AcceptServerState(FReadAhead.Get<TKarteiCursorState>());
    // A step beyond the first or last record leaves the current record as it is.
    FHasCurrentRecord &= FState.PhysicalRecordNumber == numberBefore;
    UnpackRecord(FReadAhead, status == 0, record);
    restoreState.Dismiss();
    // The server stands at the last entry it sent. After 3 of 10 entries the positions differ, and
    // after the tenth they agree again.
    FServerPositionDiffers = FReadAhead.RemainingSize() > 0;
    return status;
}

bool TKarteiRemoteCursor::Find(bool keyProvided, const std::uint8_t* buffer, int searchFieldCount,
                               bool isSoftSeek, int partialLength, std::uint8_t* newRecord) {
    if (!buffer || IsPhysicalNavigation()) return false;
    TKarteiBytes key(KeySize());
    CopyOrBuildKey(keyProvided, buffer, key.data());
    TKarteiUnpacker reply = CallWithPosition({REQUEST_FIND}, key, searchFieldCount, isSoftSeek,
                                             std::uint16_t(partialLength), true);
    const bool found = reply.Get<bool>();
    UnpackState(reply);
    // Becomes current even if the key wasn't found, because the state just accepted describes the
    // place where the search ended.
    UnpackRecord(reply, true, newRecord);
    return found;
}

bool TKarteiRemoteCursor::Locate(std::span<const std::uint16_t> fields, const std::uint8_t* record,
                                 bool isCaseInsensitive, int lastPartialLength,
                                 std::uint8_t* newRecord) {
    if (!record || fields.empty()) return false;
    if (fields.size() > MaxKeyFieldCount) RaiseTableError(KARTEI_FLDLIMIT);
    TKarteiKeyFields keyFields;
    std::ranges::copy(fields, keyFields.Numbers);
    SendChangedBlobs(record);
    TKarteiUnpacker reply = CallWithPosition({REQUEST_LOCATE}, std::uint16_t(fields.size()),
                                             keyFields, RecordForServer(record), isCaseInsensitive,
                                             std::uint16_t(lastPartialLength), true);
    const bool found = reply.Get<bool>();
    UnpackState(reply);
    // If nothing was found, the record in the reply isn't used. FHasCurrentRecord is then false,
    // and FetchCurrentRecord() requests the record when it is needed.
    UnpackRecord(reply, found, found ? newRecord : nullptr);
    return found;
}

} // namespace kartei
