/*
 * Reads, writes, deletes and locks records, singly or in blocks. The handlers for single records
 * mostly move the cursor to the client's position, unpack the record, call the cursor and reply
 * with its new state. The block handlers exchange arrays of records and bookmarks instead, and
 * check the client's count before they reserve memory. BLOB contents travel apart from the record,
 * which holds just a slot with a handle: UnpackChangedBlobs() must fill the server's buffers
 * before the record is stored.
 */
#include "engine/remote/server/requests/CursorReplies.h"

namespace kartei {

namespace {

using TStatus = std::uint16_t;

// Reading

void GetCurrentRecord(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Kept until the lock flag has been read further on: a deleted record is an error here only if
    // the client wants to lock it.
    const bool isThere = GotoClientPosition(request, cursor);
    TKarteiBytes record = UnpackRecord(request, cursor);
    const bool lockIt = request.Get<bool>();
    if (lockIt && !isThere) cursor.RaiseTableError(KARTEI_KEYORRECDELETED);
    request.Reply(TStatus(cursor.GetCurrentRecord(record.data(), lockIt)));
    request.Reply(StateOf(cursor), record);
}

void CloneCurrentRecord(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    TKarteiBytes record(cursor.RecordSize());
    request.Reply(TStatus(cursor.CloneCurrentRecord(record.data())));
    request.Reply(StateOf(cursor), record);
    // NextObject() moves `handle` on until there is no further BLOB. An empty BLOB sends its size
    // without contents: for sizes 5, 0 and 3, the reply holds 5, five bytes, 0, 3 and three bytes.
    for (int handle = 0; const TKarteiBlobBuffer* blob = cursor.BlobBuffers().NextObject(handle);) {
        request.Reply(blob->Size());
        if (blob->Size() > 0) request.Reply(blob->Buffer);
    }
}

// Sends up to `count` records after or before the client's position. If the client's current record
// was deleted, the cursor may already be on the first record to send.
template <TKarteiDirection Direction>
void ReplyRecordsAhead(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [position, count] = request.Get<TKarteiPosition, int>();
    // If the client's record is gone, the cursor lands on a neighbour, and the result tells on
    // which side. Take records 10, 20 and 30, with the client on the deleted 20: going forward,
    // the cursor already stands on 30, and GetNextRecord() would skip it. With no records at all,
    // there is nothing to stand on.
    bool isOnFirst = cursor.VerifyBookmarkPosition(position.Bookmark, position.IsBOF,
                                                   position.IsEOF) == Direction &&
                     cursor.RecordCount() > 0;
    TKarteiBytes record(cursor.RecordSize());
    int status = 0, done = 0;
    // The limits are tested after a record has been sent, so even a count of 0 sends one, and the
    // reply may pass MaxUnsentBytes by the last record.
    do {
        // std::exchange() clears the flag, so GetCurrentRecord() can serve the first round only,
        // and later rounds move on.
        status = std::exchange(isOnFirst, false) ? cursor.GetCurrentRecord(record.data())
                 : Direction == dirForward       ? cursor.GetNextRecord(record.data())
                                                 : cursor.GetPriorRecord(record.data());
        // A status other than 0 is sent as well, and tells the client why the series ends. With a
        // count of 3 and two records left, the client gets two records and then that status. The
        // state goes with each record, because the client may stop at any of them.
        request.Reply(TStatus(status), StateOf(cursor), record);
    } while (status == 0 && ++done < count && std::ssize(request.Out.Body()) < MaxUnsentBytes);
}

// Writing

// Copies the client's changed BLOB contents into the BLOBs that are open on the server.
void UnpackChangedBlobs(TKarteiRequest& request, TKarteiCursor& cursor, TKarteiBytes& record) {
    const int count = request.Get<int>();
    request.In.CheckCount(count);
    for (int i = 0; i < count; i++) {
        const auto [handle, engineAllocated, size] = request.Get<int, bool, int>();
        // The handle must belong to a BLOB that is open in this cursor, as the contents go into
        // its buffer.
        TKarteiBlobBuffer& blob = cursor.FindBlobBuffer(handle);
        CheckRequest(size >= 0);
        // A size of 0 means that the BLOB is now empty, and no contents follow in the request.
        blob.Buffer = size > 0 ? UnpackBytes(request, size) : TKarteiBytes();
        blob.EngineAllocated = engineAllocated;
        blob.IsDirty = true;
        // Rewrites the slot in the unpacked record, so that it refers to the server's buffer
        // whatever the client sent there. The flag byte comes first, then the negated handle in
        // four bytes: BLOB 3 with 12 bytes of contents gives 1 and -3, and without contents 0 and
        // -3.
        std::uint8_t* const slot = &record.at(blob.FieldDefinition.Offset);
        *slot = size > 0;
        StoreValue<std::int32_t>(slot + 1, -handle);
    }
}

void AppendRecord(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    TKarteiBytes record = UnpackRecord(request, cursor);
    const bool refreshFilter = request.Get<bool>();
    // Must run after UnpackRecord(), whose record it changes, and before AppendRecord(), which
    // stores the BLOBs that the slots refer to.
    UnpackChangedBlobs(request, cursor, record);
    cursor.AppendRecord(record.data(), {.RefreshFilter = refreshFilter});
    request.Reply(StateOf(cursor));
}

// Stores the record that the client has changed. Throws if the record at the client's position was
// deleted, unless the cursor is editing a record.
void ModifyRecord(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The position must be tested first: if IsEditing() came first and was true, the position
    // would stay in the request and be read as the record.
    if (!GotoClientPosition(request, cursor) && !cursor.IsEditing())
        cursor.RaiseTableError(KARTEI_KEYORRECDELETED);
    TKarteiBytes record = UnpackRecord(request, cursor);
    const auto [unlockIt, refreshFilter] = request.Get<bool, bool>();
    UnpackChangedBlobs(request, cursor, record);
    cursor.ModifyRecord(record.data(), {.UnlockIt = unlockIt, .RefreshFilter = refreshFilter});
    request.Reply(StateOf(cursor));
}

void DeleteRecord(TKarteiRequest& request, TKarteiCursor& cursor) {
    if (!GotoClientPosition(request, cursor)) cursor.RaiseTableError(KARTEI_KEYORRECDELETED);
    TKarteiBytes record = UnpackRecord(request, cursor);
    cursor.DeleteRecord(record.data(), request.Get<bool>());
    request.Reply(StateOf(cursor));
}

void CancelRecord(TKarteiRequest&, TKarteiCursor& cursor) {
    cursor.CancelRecord();
}

void FlushBuffers(TKarteiRequest& request, TKarteiCursor& cursor) {
    const auto [force, adjust, data, index, blob] = request.Get<bool, bool, bool, bool, bool>();
    // Without data, index or BLOBs to write, no write access is taken.
    if (!data && !index && !blob) return cursor.FlushBuffers(force, adjust, false, false, false);
    auto write = cursor.WriteAccess(); // the cached header may be older than the file's
    cursor.FlushBuffers(force, adjust, data, index, blob);
    // Reached only if FlushBuffers() didn't throw.
    write.Run();
}

void FlushOSBuffers(TKarteiRequest&, TKarteiCursor& cursor) {
    cursor.FlushOSBuffers();
}

// Blocks of records

struct TBlock {
    // Records holds Count * RecordSize() bytes and Bookmarks Count * BookmarkSize() bytes, both
    // without gaps and in the same order.
    int Count = 0;
    TKarteiBytes Records;
    TKarteiBytes Bookmarks;
};

int UnpackRecordCount(TKarteiRequest& request, const TKarteiCursor& cursor) {
    // Held in 64 bits, so that the product below can't overflow: 100,000,000 records of 100 bytes
    // make 10,000,000,000, which doesn't fit into 32 bits.
    const std::int64_t count = request.Get<int>();
    // The limit is 67,108,864 bytes for records and bookmarks together. At 1,000 bytes for both, a
    // count of 67,108 passes and 67,109 doesn't. This also keeps the products in UnpackBlock() and
    // ReplyBlock() within the range of int.
    CheckRequest(count >= 0 &&
                 count * (cursor.RecordSize() + cursor.BookmarkSize()) <= MaxUnsentBytes);
    return static_cast<int>(count);
}

TBlock UnpackBlock(TKarteiRequest& request, const TKarteiCursor& cursor) {
    const int count = UnpackRecordCount(request, cursor);
    // The parts of a braced list are evaluated from left to right, so the records are read before
    // the bookmarks, as they lie in the request.
    return {count, UnpackBytes(request, count * cursor.RecordSize()),
            UnpackBytes(request, count * cursor.BookmarkSize())};
}

template <class TRead>
void ReplyBlock(TKarteiRequest& request, TKarteiCursor& cursor, TRead read) {
    int count = UnpackRecordCount(request, cursor);
    TKarteiBytes records(count * cursor.RecordSize()), bookmarks(count * cursor.BookmarkSize());
    // `read` gets the wanted count and changes it to the number of records it found. If 100 were
    // wanted and 7 found, both arrays are cut to 7 entries before they are sent.
    const TStatus status = read(count, records.data(), bookmarks.data());
    records.resize(count * cursor.RecordSize());
    bookmarks.resize(count * cursor.BookmarkSize());
    request.Reply(status, StateOf(cursor), count, records, bookmarks);
}

template <auto Read>
void ReadBlock(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Binding the cursor leaves a function of the count and the two buffers, which is the form
    // that ReplyBlock() calls.
    ReplyBlock(request, cursor, std::bind_front(Read, &cursor));
}

void ReadBlockFromRecordNumber(TKarteiRequest& request, TKarteiCursor& cursor) {
    // The record number is read while the arguments are built, before ReplyBlock() reads the
    // count, so it comes first in the request.
    ReplyBlock(
        request, cursor,
        std::bind_front(&TKarteiCursor::ReadAbsoluteRecordBlock, &cursor, request.Get<int>()));
}

void ReadBlockFromBookmark(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Raises the two lowest values of int to -2,147,483,646, which can still be negated or lowered
    // by one without overflow.
    const int offset = std::max(request.Get<int>(), -INT32_MAX + 1);
    const TKarteiBytes bookmark = UnpackBytes(request, cursor.BookmarkSize());
    // Binds just a pointer to the bookmark, so `bookmark` must live until ReplyBlock() returns.
    ReplyBlock(request, cursor,
               std::bind_front(&TKarteiCursor::ReadBookmarkRecordBlock, &cursor, offset,
                               bookmark.data(), request.Get<bool>()));
}

void RefreshRecordBlock(TKarteiRequest& request, TKarteiCursor& cursor) {
    TBlock block = UnpackBlock(request, cursor);
    // Works on the client's arrays in place, and the same arrays go back in the reply.
    cursor.RefreshRecordBlock(block.Count, block.Records.data(), block.Bookmarks.data());
    request.Reply(StateOf(cursor), block.Records, block.Bookmarks);
}

// Returns the values in the format of AddRecordBlock(). Addresses of BLOBs point into the request.
TKarteiBytes UnpackParams(TKarteiRequest& request, const TKarteiCursor& cursor) {
    TKarteiBytes params;
    const auto add = [&](const void* bytes, std::size_t size) {
        std::copy_n(static_cast<const std::uint8_t*>(bytes), size, std::back_inserter(params));
    };
    for (int i = 1; i <= cursor.FieldCount(); i++) {
        const TKarteiFieldDefinition& field = cursor.GetFieldDefinitionByPos(i);
        if (field.DataType != dtBlob) {
            // A plain value is its flag byte followed by DataSize bytes, and is passed on
            // unchanged.
            add(UnpackBytes(request, field.DataSize + 1).data(), field.DataSize + 1);
            continue;
        }
        const auto blob = request.Get<TKarteiBlobParam>();
        const std::span<const std::uint8_t> content = request.In.NextItem();
        // The length goes to the cursor together with a bare address, so it must match the
        // contents exactly.
        if (std::ssize(content) != blob.Length) RaiseError(KARTEI_UNCOMPRESS);
        const void* const address = content.data();
        // Copies the members before Unused and puts the address of the contents in its place. The
        // address has the size of a pointer on the server, whatever the client uses.
        add(&blob, offsetof(TKarteiBlobParam, Unused));
        add(&address, sizeof address);
    }
    return params;
}

template <auto Write>
void AddOrUpdateRecordBlock(TKarteiRequest& request, TKarteiCursor& cursor) {
    TKarteiBytes record = UnpackRecord(request, cursor);
    TKarteiBytes bookmark = UnpackBytes(request, cursor.BookmarkSize());
    // The parameters are a temporary that lives until the end of this statement, so the pointer to
    // them is valid during the whole write. Record and bookmark are read before them and may be
    // changed by the write, so both are sent back.
    const int done =
        (cursor.*Write)(UnpackParams(request, cursor).data(), record.data(), bookmark.data());
    request.Reply(StateOf(cursor), done, record, bookmark);
}

void DeleteRecordBlock(TKarteiRequest& request, TKarteiCursor& cursor) {
    TBlock block = UnpackBlock(request, cursor);
    const int done =
        cursor.DeleteRecordBlock(block.Count, block.Records.data(), block.Bookmarks.data());
    request.Reply(StateOf(cursor), done, block.Records);
}

// Locks

void LockTable(TKarteiRequest& request, TKarteiCursor& cursor) {
    cursor.LockTable();
    request.Reply(StateOf(cursor));
}

void UnlockTable(TKarteiRequest&, TKarteiCursor& cursor) {
    cursor.UnlockTable();
}

void UnlockRecord(TKarteiRequest& request, TKarteiCursor& cursor) {
    GotoClientPosition(request, cursor);
    cursor.UnlockRecord(request.Get<int>());
}

template <auto Change>
void ChangeSemaphore(TKarteiRequest& request, TKarteiCursor& cursor) {
    // Serves both locking and unlocking, which take a number from the request and reply with the
    // result of the cursor's method.
    request.Reply((cursor.*Change)(request.Get<int>()));
}

using C = TKarteiCursor;

// A block request needs the same right as the request for a single record: drInsert for adding,
// drUpdate for changing and drDelete for deleting. The two ReplyRecordsAhead entries differ in
// direction only.
const TKarteiRequestRule Rules[] = {
    {REQUEST_GETCURRECORD, NoRight, RunOnOpenTable<GetCurrentRecord>},
    {REQUEST_CLONECURRECORD, NoRight, RunOnOpenTable<CloneCurrentRecord>},
    {REQUEST_GETNEXTRECORD, NoRight, RunOnOpenTable<ReplyRecordsAhead<dirForward>>},
    {REQUEST_GETPRIORRECORD, NoRight, RunOnOpenTable<ReplyRecordsAhead<dirBackward>>},
    {REQUEST_APPENDRECORD, drInsert, RunOnOpenTable<AppendRecord>},
    {REQUEST_MODIFYRECORD, drUpdate, RunOnOpenTable<ModifyRecord>},
    {REQUEST_DELETERECORD, drDelete, RunOnOpenTable<DeleteRecord>},
    {REQUEST_CANCELRECORD, NoRight, RunOnOpenTable<CancelRecord>},
    {REQUEST_FLUSHBUFFERS, NoRight, RunOnOpenTable<FlushBuffers>},
    {REQUEST_FLUSHOSBUFFERS, NoRight, RunOnOpenTable<FlushOSBuffers>},
    {REQUEST_READNEXTRECORDBLOCK, NoRight, RunOnOpenTable<ReadBlock<&C::ReadNextRecordBlock>>},
    {REQUEST_READPRIORRECORDBLOCK, NoRight, RunOnOpenTable<ReadBlock<&C::ReadPriorRecordBlock>>},
    {REQUEST_READFIRSTRECORDBLOCK, NoRight, RunOnOpenTable<ReadBlock<&C::ReadFirstRecordBlock>>},
    {REQUEST_READLASTRECORDBLOCK, NoRight, RunOnOpenTable<ReadBlock<&C::ReadLastRecordBlock>>},
    {REQUEST_READABSOLUTERECORDBLOCK, NoRight, RunOnOpenTable<ReadBlockFromRecordNumber>},
    {REQUEST_READBOOKMARKRECORDBLOCK, NoRight, RunOnOpenTable<ReadBlockFromBookmark>},
    {REQUEST_REFRESHRECORDBLOCK, NoRight, RunOnOpenTable<RefreshRecordBlock>},
    {REQUEST_ADDRECORDBLOCK, drInsert, RunOnOpenTable<AddOrUpdateRecordBlock<&C::AddRecordBlock>>},
    {REQUEST_UPDATERECORDBLOCK, drUpdate,
     RunOnOpenTable<AddOrUpdateRecordBlock<&C::UpdateRecordBlock>>},
    {REQUEST_DELETERECORDBLOCK, drDelete, RunOnOpenTable<DeleteRecordBlock>},
    {REQUEST_LOCKTABLE, NoRight, RunOnOpenTable<LockTable>},
    {REQUEST_UNLOCKTABLE, NoRight, RunOnOpenTable<UnlockTable>},
    {REQUEST_UNLOCKRECORD, NoRight, RunOnOpenTable<UnlockRecord>},
    {REQUEST_LOCKSEMAPHORE, NoRight, RunOnOpenTable<ChangeSemaphore<&C::LockSemaphore>>},
    {REQUEST_UNLOCKSEMAPHORE, NoRight, RunOnOpenTable<ChangeSemaphore<&C::UnlockSemaphore>>},
};

} // namespace

TKarteiRequestRules RecordRequests() {
    return Rules;
}

} // namespace kartei
