/*
 * Reads, writes and locks records by sending requests for the server's cursor to carry out. Most
 * requests contain the client's position, and the replies are unpacked in the order in which the
 * server packed them, with the cursor's state before any record data. Calls that write raise the
 * table's change counter first, so that it has advanced even if the reply is lost. FEditedRecord
 * holds the number of the record being edited, or 0, while FTable keeps the record and table locks
 * that the client knows of.
 */
#include "engine/remote/client/RemoteCursor.h"

namespace kartei {

namespace {

// Multiplies as size_t, because a large block can exceed the range of int.
std::span<std::uint8_t> Bytes(std::uint8_t* first, int count, int size) {
    return {first, std::size_t(count) * size};
}

// Without a target the item must still be taken from the reply, or the next read would get it
// instead. Its length is checked all the same.
void UnpackOrSkipItem(TKarteiUnpacker& reply, std::uint8_t* target, int count, int size) {
    if (target) return void(reply.Unpack(Bytes(target, count, size)));
    if (reply.NextItem().size() != std::size_t(count) * size) RaiseError(KARTEI_UNCOMPRESS);
}

} // namespace

// Reading

int TKarteiRemoteCursor::GetCurrentRecord(std::uint8_t* record, bool lockIt) {
    TKarteiUnpacker reply;
    if (lockIt) {
        // A locking read sends the caller's copy of the record, or the cursor's own buffer if
        // `record` is null. A plain read sends a buffer of RecordSize() bytes in its place.
        const TKarteiBytes seen = RecordForServer(record ? record : CurrentRecordBuffer());
        TableChanged(); // locking also reads other users' changes
        const auto lock = [&] {
            return CallWithPosition({.Code = REQUEST_GETCURRECORD, .NeverRepeat = true}, seen,
                                    true);
        };
        // The cancel request for a lost reply is arranged only if no edit is under way. Otherwise
        // it would also end the edit that this cursor already has on the server.
        reply = FEditedRecord == 0 ? AcquireOnServer(REQUEST_CANCELRECORD, lock) : lock();
    } else {
        reply = CallWithPosition({REQUEST_GETCURRECORD}, TKarteiBytes(RecordSize()), false);
    }
    const int status = reply.Get<std::uint16_t>();
    UnpackState(reply);
    if (lockIt && status == 0) {
        // Needs the state from this reply, so UnpackState() has to come first.
        FEditedRecord = FState.PhysicalRecordNumber;
        // Under another lock protocol or a table lock no record lock is noted, so RecordIsLocked()
        // can be false during an edit.
        if (NeedsLocks() && Session().LockProtocol == lpPessimistic && !TableIsLocked())
            FTable->RecordLocks.insert(FEditedRecord);
    }
    // The record is unpacked whatever the status is, but with an error status it doesn't become
    // the current one.
    UnpackRecord(reply, status == 0, record);
    return status;
}

int TKarteiRemoteCursor::CloneCurrentRecord(std::uint8_t* record) {
    // Without a buffer no request is needed: a cursor that is at both BOF and EOF has no record.
    if (!record) return IsBOF() && IsEOF() ? KARTEI_NOCURRREC : 0;
    TKarteiUnpacker reply = CallWithPosition({REQUEST_CLONECURRECORD});
    const int status = reply.Get<std::uint16_t>();
    UnpackState(reply);
    UnpackRecord(reply, false, record);
    FetchClonedBlobs(record);
    return status;
}

// Writing

void TKarteiRemoteCursor::AppendRecord(std::uint8_t* record, const TKarteiAppendOptions& options) {
    TableChanged();
    UnpackState(CallWithPosition({REQUEST_APPENDRECORD}, RecordForServer(record),
                                 options.RefreshFilter,
                                 [&](TKarteiPacker& out) { PackChangedBlobs(out, record); }));
    // Reached only if the server has replied without an error. After a failure the number stays,
    // and CancelRecord() can still release the edit.
    FEditedRecord = 0;
    if (HasAutoIncFields()) Session().SessionLastAutoInc = FState.LastAutoIncID;
    // The number stays 0 until the guard below has found the right one.
    StoreValue(record + 1, 0);
    const TKarteiScopeGuard readNumber([&] { // the record is stored, even if this fails
        const int number = options.RefreshFilter ? AppendedRecordNumberIfVisible(record)
                                                 : FState.PhysicalRecordNumber;
        StoreValue(record + 1, number);
        UpdateWrittenBlobs(record, number);
    });
}

// Returns the appended record's number, or 0 if range or filters hide the record. If it is hidden,
// the server returns another record, whose values differ.
int TKarteiRemoteCursor::AppendedRecordNumberIfVisible(const std::uint8_t* record) {
    // With no range, filter or result set nothing can hide the record, so the comparison is
    // needless.
    if (!RangeInEffect() && !FiltersInEffect() && !ResultSet) return FState.PhysicalRecordNumber;
    const std::uint8_t* const current = CurrentRecordBuffer();
    for (int i = 1; i <= PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = GetPhysicalFieldDefinitionByPos(i);
        const std::uint8_t* const value = record + field.Offset;
        // The caller's record has no value here, while the stored one may have received a number.
        if (field.SubType == subAutoInc && *value == 0) continue;
        // The first byte tells whether there is a value. A field with DataSize 20 is compared over
        // 21 bytes, but an empty field or a BLOB only by its first byte.
        const int size = field.DataType == dtBlob || *value == 0 ? 1 : field.DataSize + 1;
        if (!std::equal(value, value + size, current + field.Offset)) return 0;
    }
    return FState.PhysicalRecordNumber;
}

void TKarteiRemoteCursor::ModifyRecord(std::uint8_t* record, const TKarteiModifyOptions& options) {
    // Taken before the request, because ForgetEdit() clears FEditedRecord and UnpackState()
    // replaces the position. If record 7 was edited and the cursor then stands on 8, the BLOBs
    // still belong to 7.
    const int number = FEditedRecord != 0 ? FEditedRecord : FState.PhysicalRecordNumber;
    TableChanged();
    TKarteiUnpacker reply = CallWithPosition(
        {REQUEST_MODIFYRECORD}, RecordForServer(record), options.UnlockIt, options.RefreshFilter,
        [&](TKarteiPacker& out) { PackChangedBlobs(out, record); });
    // The server has already unlocked the record, so this comes before unpacking the state, which
    // could fail.
    if (options.UnlockIt) ForgetEdit();
    UnpackState(reply);
    const TKarteiScopeGuard updateBlobs([&] { UpdateWrittenBlobs(record, number); });
}

void TKarteiRemoteCursor::DeleteRecord(std::uint8_t* record, bool refreshFilter) {
    // If there is no record to delete, sends an empty one, for which the server throws.
    if (IsBOF() && IsEOF()) ClearRecord(record);
    TableChanged();
    UnpackState(CallWithPosition({REQUEST_DELETERECORD}, RecordForServer(record), refreshFilter));
}

void TKarteiRemoteCursor::CancelRecord() {
    if (FEditedRecord == 0) return;
    // Cleared before the release is sent, so the client drops the edit even if sending fails. A
    // second call then returns at once.
    ForgetEdit();
    FSession.ReleaseOnServer(REQUEST_CANCELRECORD, FRemoteID);
}

void TKarteiRemoteCursor::ForgetEdit() {
    // Erasing does nothing if no lock was noted for this record.
    FTable->RecordLocks.erase(std::exchange(FEditedRecord, 0));
}

// Locks

void TKarteiRemoteCursor::UnlockRecord(int recordToUnlock) {
    if (!NeedsLocks()) return;
    // The lock is forgotten only after the server has replied. If the request throws, it remains
    // noted.
    CallWithPosition({REQUEST_UNLOCKRECORD}, recordToUnlock);
    FTable->RecordLocks.erase(recordToUnlock);
}

void TKarteiRemoteCursor::LockTable() {
    if (!NeedsLocks()) return;
    if (TableIsLocked()) RaiseTableError(KARTEI_LOCKED);
    // The lock request contains no position, so the server's cursor has to be moved to the
    // client's first.
    SyncServerPosition();
    TableChanged();
    TKarteiUnpacker reply =
        AcquireOnServer(REQUEST_UNLOCKTABLE, [&] { return Call({REQUEST_LOCKTABLE}); });
    // Set before the state is unpacked, so that the lock is known even if unpacking fails.
    FTable->TableLock = true;
    UnpackState(reply);
}

void TKarteiRemoteCursor::UnlockTable() {
    if (!NeedsLocks()) return;
    FTable->TableLock = false;
    FSession.ReleaseOnServer(REQUEST_UNLOCKTABLE, FRemoteID);
}

// Blocks of records

int TKarteiRemoteCursor::ReadRecordBlock(const TBlockStart& start, int& numRecords,
                                         std::uint8_t* records, std::uint8_t* bookmarks) {
    // Indexed by start.Kind, so the order must match that of the kinds. packStart also relies on
    // bsAbsolute and bsBookmark being the last two.
    static const TKarteiRequestCode requests[] = {
        REQUEST_READFIRSTRECORDBLOCK,    REQUEST_READNEXTRECORDBLOCK,
        REQUEST_READPRIORRECORDBLOCK,    REQUEST_READLASTRECORDBLOCK,
        REQUEST_READABSOLUTERECORDBLOCK, REQUEST_READBOOKMARKRECORDBLOCK};
    // Next and prior blocks start from the server's own position. The other kinds name their start
    // themselves.
    if (start.Kind == bsNext || start.Kind == bsPrior) SyncServerPosition();
    const auto packStart = [&](TKarteiPacker& out) {
        if (start.Kind >= bsAbsolute) out.Pack(start.Offset);
        if (start.Kind == bsBookmark)
            out.Pack(std::span(start.Bookmark, BookmarkSize()), start.ResetPosition);
    };
    // The caller sees a count of 0 if anything below throws.
    const int requestedCount = std::exchange(numRecords, 0), size = RecordSize();
    TKarteiUnpacker reply = Call({requests[start.Kind]}, packStart, requestedCount);
    const int status = reply.Get<std::uint16_t>();
    UnpackState(reply);
    const int count = reply.Get<int>();
    // Checked before the count sizes any buffer: 12 records in reply to a request for 10 would run
    // past the caller's arrays.
    if (count < 0 || count > requestedCount) FSession.Raise(KARTEI_UNCOMPRESS);
    // Clears all requested entries, not just those received: with 10 requested and 3 returned, the
    // last 7 are zero.
    if (records) std::ranges::fill(Bytes(records, requestedCount, size), 0);
    if (bookmarks) std::ranges::fill(Bytes(bookmarks, requestedCount, BookmarkSize()), 0);
    if (count == 1) {
        UnpackRecord(reply, true, records);
        // A single record is unpacked as the current one, but counts as such only if its number is
        // that of the cursor's position.
        FHasCurrentRecord =
            RecordHeader(FCurrentRecord->Buffer()).Number == FState.PhysicalRecordNumber;
    } else {
        UnpackOrSkipItem(reply, records, count, size);
    }
    UnpackOrSkipItem(reply, bookmarks, count, BookmarkSize());
    numRecords = count;
    return status;
}

void TKarteiRemoteCursor::RefreshRecordBlock(int numRecords, std::uint8_t* records,
                                             std::uint8_t* bookmarks) {
    // Both arrays are sent and then overwritten in place, so the reply must have the same sizes.
    const auto recordBytes = Bytes(records, numRecords, RecordSize());
    const auto bookmarkBytes = Bytes(bookmarks, numRecords, BookmarkSize());
    TableChanged();
    TKarteiUnpacker reply =
        Call({REQUEST_REFRESHRECORDBLOCK}, numRecords, recordBytes, bookmarkBytes);
    UnpackState(reply);
    reply.Unpack(recordBytes, bookmarkBytes);
}

bool TKarteiRemoteCursor::AddOrUpdateRecord(TKarteiRequestCode code, const std::uint8_t* params,
                                            std::uint8_t* record, std::uint8_t* bookmark) {
    // Walks through `params` field by field. A plain field with DataSize 4 takes 5 bytes; a BLOB
    // takes a flag and a length, followed by a pointer to its content. The content is sent instead
    // of the pointer.
    const auto packParams = [&](TKarteiPacker& out) {
        for (int i = 1; i <= FieldCount(); i++) {
            const TKarteiFieldDefinition& field = GetFieldDefinitionByPos(i);
            if (field.DataType != dtBlob) {
                out.PackItem(params, field.DataSize + 1);
                params += field.DataSize + 1;
                continue;
            }
            TKarteiBlobParam blob;
            blob.HasValue = *params != 0;
            // A negative length counts as 0, so that an empty item is sent.
            blob.Length = std::max(LoadValue<std::int32_t>(params + 1), 0);
            out.Pack(blob);
            params += offsetof(TKarteiBlobParam, Unused);
            out.PackItem(LoadValue<const void*>(params), blob.Length);
            params += sizeof(void*);
        }
    };
    ReleaseBlobHandles(record, fnCursor); // the new values replace all BLOBs
    const auto recordBytes = Bytes(record, 1, RecordSize());
    const auto bookmarkBytes = Bytes(bookmark, 1, BookmarkSize());
    TableChanged();
    TKarteiUnpacker reply = Call({code}, recordBytes, bookmarkBytes, packParams);
    UnpackState(reply);
    const bool isWritten = reply.Get<int>() != 0;
    // Record and bookmark are replaced by the server's versions even if nothing was written.
    reply.Unpack(recordBytes, bookmarkBytes);
    return isWritten;
}

int TKarteiRemoteCursor::DeleteRecordBlock(int numRecords, std::uint8_t* records,
                                           std::uint8_t* bookmarks) {
    const auto recordBytes = Bytes(records, numRecords, RecordSize());
    TableChanged();
    // The bookmarks are only sent, whereas the records are also overwritten from the reply.
    TKarteiUnpacker reply = Call({REQUEST_DELETERECORDBLOCK}, numRecords, recordBytes,
                                 Bytes(bookmarks, numRecords, BookmarkSize()));
    UnpackState(reply);
    const int done = reply.Get<int>();
    reply.Unpack(recordBytes);
    return done;
}

} // namespace kartei
