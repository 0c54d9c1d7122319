// Reads records one by one or in blocks with their bookmarks, writes blocks, and copies records.

#include "engine/cursor/Cursor.h"

#include <algorithm>
#include <cstring>

namespace kartei {

// Moving one step

bool TKarteiCursor::Step(TKarteiDirection direction) {
    const bool forward = direction == dirForward;
    // At BOF the cursor is before the first record, though its position is that of the first.
    // Moving by one would skip that record, so the step goes to the first itself; the same holds
    // for EOF when stepping back.
    if (forward ? FBOF : FEOF)
        GotoFirstInDirection(direction);
    else
        MoveBy(forward ? 1 : -1);
    RefreshCurrentRecord(direction);
    VerifyCurrentRecord(direction);
    // Read after VerifyCurrentRecord, which may itself run into the end while skipping records. On
    // false, the cursor may still be on the last shown record.
    return forward ? !FEOF : !FBOF;
}

void TKarteiCursor::CopyCurrentRecord(std::uint8_t* record, std::uint8_t* bookmark) {
    if (record) std::memcpy(record, CurrentRecordBuffer(), RecordSize());
    if (bookmark) GetBookmark(bookmark);
}

void TKarteiCursor::ClearSlot(std::uint8_t* record, std::uint8_t* bookmark) const {
    if (record) ClearRecord(record);
    if (bookmark) ClearBookmark(bookmark);
}

int TKarteiCursor::GetNextRecord(std::uint8_t* record) {
    auto read = ReadAccess();
    const bool found = Step(dirForward);
    // At the end the caller's buffer is cleared, so it doesn't keep the record before.
    found ? CopyCurrentRecord(record, nullptr) : ClearSlot(record, nullptr);
    read.Run();
    return found ? 0 : KARTEI_EOF;
}

int TKarteiCursor::GetPriorRecord(std::uint8_t* record) {
    auto read = ReadAccess();
    const bool found = Step(dirBackward);
    found ? CopyCurrentRecord(record, nullptr) : ClearSlot(record, nullptr);
    read.Run();
    return found ? 0 : KARTEI_BOF;
}

// Copying the current record

int TKarteiCursor::CloneCurrentRecord(std::uint8_t* record) {
    auto read = ReadAccess();
    RefreshCurrentRecord();
    VerifyCurrentRecord();
    // Both flags together mean an empty position. The buffer is still cleared then, but no field
    // is copied.
    const int result = FBOF && FEOF ? KARTEI_NOCURRREC : 0;
    if (record) {
        ClearRecord(record);
        // Closes the BLOBs opened in `record` if copying a field throws. On success Dismiss leaves
        // them open, as they belong to the new record that the caller goes on with.
        TKarteiScopeGuard release([&] { ReleaseBlobHandles(record, fnCursor); });
        for (int i = 1; i <= FieldCount() && result == 0; i++) CopyFieldUnlessAutoInc(i, record);
        release.Dismiss();
    }
    read.Run();
    return result;
}

// Copies a field of the current record. Leaves an auto-increment field Null, so that the copy gets
// its own number.
void TKarteiCursor::CopyFieldUnlessAutoInc(int fieldIndex, std::uint8_t* record) {
    const TKarteiFieldDefinition& field = GetFieldDefinitionByPos(fieldIndex);
    // While the structure is being altered, fields are addressed by their own FieldNum and not by
    // position.
    const int number = AlteringStructure ? int(field.FieldNum) : fieldIndex;
    std::uint8_t* const current = CurrentRecordBuffer();
    std::uint8_t value[ValueBufferSize];
    // A Null field needs no copying, as the caller has cleared the record.
    if (!GetField(number, current, value)) return;
    if (field.DataType == dtInteger && field.SubType == subAutoInc) return;
    if (field.DataType != dtBlob) return PutField(number, record, value);

    // OpenBlob returns the length, which sizes the buffer for the whole content.
    std::vector<std::uint8_t> content(OpenBlob(number, current, bmRead));
    // Frees the source BLOB even if the copy throws. The BLOB opened in `record` stays open for
    // the caller.
    TKarteiScopeGuard free([&] { FreeBlob(number, current); });
    const int size = static_cast<int>(content.size());
    GetBlob(number, current, 0, content.data(), size);
    OpenBlob(number, record, bmReadWrite);
    PutBlob(number, record, 0, content.data(), size);
    free.Run();
}

// Blocks of records

// Reads numRecords records, beginning with the current one (withCurrent) or the next.
int TKarteiCursor::ReadForward(bool withCurrent, int& numRecords, std::uint8_t* records,
                               std::uint8_t* bookmarks) {
    // `numRecords` comes in as the number wanted and goes out as the number read, also when the
    // read ends early.
    const int wanted = std::exchange(numRecords, 0);
    for (; numRecords < wanted; numRecords++) {
        // The current record can be the first entry only if the cursor is really on it. At BOF or
        // EOF a step is needed first.
        const bool isOnFirst = withCurrent && numRecords == 0 && !FBOF && !FEOF;
        if (!isOnFirst && !Step(dirForward)) {
            // Only the first unfilled slot is cleared. If 5 are wanted and 3 exist, numRecords is
            // 3, the fourth slot is blank and the fifth isn't written.
            ClearSlot(records, bookmarks);
            return KARTEI_EOF;
        }
        CopyCurrentRecord(records, bookmarks);
        if (records) records += RecordSize();
        if (bookmarks) bookmarks += BookmarkSize();
    }
    return 0;
}

// A block that is read backward is filled from its end. Moves the entries of a partial block to the
// front.
static void MoveToFront(std::uint8_t* block, int size, int count, int wanted) {
    if (!block || count == wanted) return;
    // With 2 of 5 entries read, slots 3 and 4 move to 0 and 1, and slots 2 to 4 are zeroed. Source
    // and target can overlap, hence memmove.
    std::memmove(block, block + std::size_t(wanted - count) * size, std::size_t(count) * size);
    std::memset(block + std::size_t(count) * size, 0, std::size_t(wanted - count) * size);
}

int TKarteiCursor::ReadBackward(int& numRecords, std::uint8_t* records, std::uint8_t* bookmarks) {
    const int wanted = std::exchange(numRecords, 0);
    while (numRecords < wanted && Step(dirBackward)) {
        // Fills from the end, so that the block is in index order although it is read backward.
        // With 5 wanted, the first record goes to slot 4, the second to slot 3.
        const std::size_t slot = wanted - ++numRecords;
        CopyCurrentRecord(records ? records + slot * RecordSize() : nullptr,
                          bookmarks ? bookmarks + slot * BookmarkSize() : nullptr);
    }
    // Records and bookmarks move by the same number of slots, so each bookmark stays with its
    // record.
    MoveToFront(records, RecordSize(), numRecords, wanted);
    MoveToFront(bookmarks, BookmarkSize(), numRecords, wanted);
    return numRecords == wanted ? 0 : KARTEI_BOF;
}

int TKarteiCursor::ReadRecordBlock(const TBlockStart& start, int& numRecords, std::uint8_t* records,
                                   std::uint8_t* bookmarks) {
    auto read = ReadAccess();
    // If the record of the bookmark is gone, there is no starting point and the block is empty.
    if (start.Kind == bsBookmark && !SetToBookmark(start.Bookmark, false, true)) {
        numRecords = 0;
        read.Run();
        return KARTEI_EOF;
    }
    if (start.Kind == bsAbsolute) SetToRecordNumber(start.Offset);
    if (start.Kind == bsFirst) {
        GotoFirst();
        // Makes the first Step of ReadForward return the first record itself. FEOF below does the
        // same for ReadBackward and the last record.
        FBOF = true;
    } else if (start.Kind == bsLast) {
        GotoLast();
        FEOF = true;
    } else if (start.Kind == bsBookmark) {
        // ReadForward steps once before it reads, so the offset is reduced by one. Offset 0 moves
        // back one and begins with the bookmarked record; offset 1 begins with the one after it.
        // If the bookmark is on the first record, the move back sets FBOF and the step returns to
        // it.
        MoveBy(start.Offset - 1);
        FEOF = false;
    }
    // Only bsAbsolute includes the current record, because SetToRecordNumber has already gone to
    // the one wanted.
    const int result = start.Kind == bsLast || start.Kind == bsPrior
                           ? ReadBackward(numRecords, records, bookmarks)
                           : ReadForward(start.Kind == bsAbsolute, numRecords, records, bookmarks);
    // Returns to the bookmark, or to its nearest neighbour if that record is gone.
    if (start.ResetPosition) SetToBookmark(start.Bookmark, true, true);
    read.Run();
    return result;
}

// Writing blocks of records. Each record's header gets the result of writing the record.

void TKarteiCursor::PutRecordResult(std::uint8_t* record, TKarteiRecordStatus status, int code) {
    TKarteiRecordHeader header = RecordHeader(record);
    header.Status = status;
    // The header's Number doubles as the error code for failed and deleted records. For rsActive,
    // `code` is ignored and Number stays as it is.
    if (status != rsActive) header.Number = code;
    SetRecordHeader(record, header);
}

void TKarteiCursor::MarkAsAlreadyDeleted(std::uint8_t* record) {
    ClearRecord(record);
    PutRecordResult(record, rsDeleted, KARTEI_KEYORRECDELETED);
}

// Returns whether `work` succeeded. Writes an error to the record's header.
template <class TWork>
bool TKarteiCursor::RunAndMarkFailure(std::uint8_t* record, TWork work) {
    // An error in one record ends up in its own header, so the callers' loops go on with the next.
    // Exceptions not derived from std::exception pass through.
    try {
        work();
        return true;
    } catch (const std::exception& e) {
        PutRecordResult(record, rsFailed, ConvertExceptionToCode(e));
        return false;
    }
}

void TKarteiCursor::RefreshRecordBlock(int numRecords, std::uint8_t* records,
                                       std::uint8_t* bookmarks) {
    if (!Session().StrictChangeDetection) Refresh();
    auto read = ReadAccess();
    for (; numRecords > 0; numRecords--) {
        // The block is read under one read access, so the change detection of SetToBookmark is
        // switched off for the single records.
        if (SetToBookmark(bookmarks, false, true)) {
            RunAndMarkFailure(records, [&] {
                GetCurrentRecord(records);
                // Writes back the place actually reached, in the caller's array.
                GetBookmark(bookmarks);
                PutRecordResult(records, rsActive, 0);
            });
        } else {
            MarkAsAlreadyDeleted(records);
        }
        records += RecordSize();
        bookmarks += BookmarkSize();
    }
    read.Run();
}

// `params` has a null flag and the value for each field. For a BLOB, the value is its length
// (Int32) and the address of its content.
void TKarteiCursor::SetFieldsFromParams(const std::uint8_t* params, std::uint8_t* record) {
    for (int i = 1; i <= FieldCount(); i++) {
        const TKarteiFieldDefinition& field = GetFieldDefinitionByPos(i);
        const int number = AlteringStructure ? int(field.FieldNum) : i;
        const std::uint8_t* const value = params + 1;
        if (field.DataType != dtBlob) {
            // A flag of 0 sets the field to Null. The value's bytes are there all the same, so
            // `params` advances by the flag and DataSize in either case: 5 bytes for a 4-byte
            // field.
            PutField(number, record, *params ? value : nullptr);
            params = value + field.DataSize;
            continue;
        }
        // The flag isn't looked at for a BLOB. A length of 0 leaves it empty.
        const int length = LoadValue<std::int32_t>(value);
        OpenBlob(number, record, bmReadWrite);
        // Without this, content shorter than the old would keep the old tail when a record is
        // updated.
        TruncateBlob(number, record, 0);
        if (length > 0) PutBlob(number, record, 0, LoadValue<const void*>(value + 4), length);
        // Together with the flag, a BLOB entry takes 13 bytes where pointers have 8.
        params = value + 4 + sizeof(void*);
    }
}

bool TKarteiCursor::AddRecordBlock(const std::uint8_t* params, std::uint8_t* record,
                                   std::uint8_t* bookmark) {
    // SetFieldsFromParams opens BLOBs in `record`. They are released whether or not the record
    // could be added.
    TKarteiScopeGuard release([&] { ReleaseBlobHandles(record, fnCursor); });
    const bool added = RunAndMarkFailure(record, [&] {
        SetFieldsFromParams(params, record);
        AppendRecord(record);
        GetBookmark(bookmark);
        PutRecordResult(record, rsActive, 0);
    });
    release.Run();
    return added;
}

bool TKarteiCursor::UpdateRecordBlock(const std::uint8_t* params, std::uint8_t* record,
                                      std::uint8_t* bookmark) {
    // The bookmark must lead to exactly this record; a neighbour would be overwritten by mistake.
    if (!SetToBookmark(bookmark, false)) {
        MarkAsAlreadyDeleted(record);
        return false;
    }
    TKarteiScopeGuard release([&] { ReleaseBlobHandles(record, fnCursor); });
    const bool updated = RunAndMarkFailure(record, [&] {
        GetCurrentRecord(record, true);
        // If setting a field or ModifyRecord throws, the edit begun above is cancelled. Once the
        // record is modified, there is nothing left to cancel.
        TKarteiScopeGuard cancel([&] { CancelRecord(); });
        SetFieldsFromParams(params, record);
        ModifyRecord(record);
        cancel.Dismiss();
        // The update may have changed key fields, and with them the bookmark.
        GetBookmark(bookmark);
        PutRecordResult(record, rsActive, 0);
    });
    release.Run();
    return updated;
}

int TKarteiCursor::DeleteRecordBlock(int numRecords, std::uint8_t* records,
                                     std::uint8_t* bookmarks) {
    int deleted = 0;
    for (; numRecords > 0; numRecords--) {
        if (SetToBookmark(bookmarks, false)) {
            // The bool counts as 0 or 1, so `deleted` is the number of records that were deleted
            // without an error.
            deleted += RunAndMarkFailure(records, [&] {
                DeleteRecord(records);
                Step(dirBackward);
                PutRecordResult(records, rsDeleted, 0);
            });
        } else {
            MarkAsAlreadyDeleted(records);
        }
        records += RecordSize();
        bookmarks += BookmarkSize();
    }
    return deleted;
}

// Bookmarks

void TKarteiCursor::GetBookmark(std::uint8_t* bookmark) const {
    // A bookmark is a record number in physical navigation and otherwise a key of the active
    // index. It can therefore be used only with the index it was taken in.
    if (IsPhysicalNavigation())
        StoreValue<std::int32_t>(bookmark, PhysicalRecordNumber());
    else
        std::memcpy(bookmark, CurrentKey(), KeySize());
}

void TKarteiCursor::ClearBookmark(std::uint8_t* bookmark) const {
    std::memset(bookmark, 0, BookmarkSize());
}

int TKarteiCursor::CompareBookmarks(const std::uint8_t* first, const std::uint8_t* second) const {
    if (!IsPhysicalNavigation()) return Keys().CompareKeys(first, second);
    const auto a = LoadValue<std::int32_t>(first);
    const auto b = LoadValue<std::int32_t>(second);
    // The comparison a > b gives 1 or 0, which completes the usual three results.
    return a < b ? -1 : a > b;
}

bool TKarteiCursor::SetToBookmark(const std::uint8_t* bookmark, bool nearSet,
                                  bool suppressChangeDetection) {
    auto read = KeepReadLock();
    // Runs a read access of its own inside the lock held above, unless the caller has already
    // covered this.
    if (!suppressChangeDetection) ReadAccess().Run();
    if (IsPhysicalNavigation()) {
        GotoPhysicalRecordOrNeighbour(LoadValue<std::int32_t>(bookmark));
    } else {
        SeekKey(bookmark, true);
        if (!FBOF) FEOF = false; // behind the last key, the last record is the nearest
    }
    RefreshCurrentRecord(dirForward);
    VerifyCurrentRecord(dirForward);
    TKarteiKey reached;
    GetBookmark(reached);
    // The seek is soft, and refreshing or verifying may move the cursor on, so the place reached
    // is compared with the one wanted. With `nearSet`, any place will do, even an empty position.
    const bool found = nearSet || (!(FBOF && FEOF) && CompareBookmarks(reached, bookmark) == 0);
    read.Run();
    return found;
}

TKarteiDirection TKarteiCursor::VerifyBookmarkPosition(std::span<const std::uint8_t> bookmark,
                                                       bool wasBOF, bool wasEOF) {
    // The code below reads a full bookmark from this memory, so the length must match the active
    // index.
    if (std::ssize(bookmark) != BookmarkSize()) RaiseTableError(KARTEI_UNCOMPRESS);
    if (wasBOF || wasEOF) {
        // A cursor that was at an end is put back to that end, whatever the bookmark says. Both
        // flags mean that it had no record.
        if (wasBOF == FBOF && wasEOF == FEOF) return dirNone;
        wasBOF&& wasEOF ? SetEmptyPosition() : wasBOF ? SetToBegin() : SetToEnd();
        return dirNone;
    }
    TKarteiKey reached;
    GetBookmark(reached);
    // If the cursor is still on the bookmarked place, no seek or reread is needed.
    if (!FBOF && !FEOF && std::ranges::equal(bookmark, std::span(reached.Bytes, bookmark.size())))
        return dirNone;
    if (SetToBookmark(bookmark.data(), false)) return dirNone;
    GetBookmark(reached);
    // The record is gone, and the result is the side on which the cursor landed. If 20 is gone and
    // the cursor is on 30, this is dirForward; on 10 it is dirBackward.
    return CompareBookmarks(reached, bookmark.data()) > 0 ? dirForward : dirBackward;
}

void TKarteiCursor::SetToCursor(TKarteiCursor& sourceCursor) {
    auto read = ReadAccess();
    // The position is taken over by record number, which doesn't depend on the index of either
    // cursor. 0 means that the source has no record.
    if (sourceCursor.FCurRecordNumber == 0 || !GotoRecord(sourceCursor.FCurRecordNumber))
        RaiseTableError(KARTEI_RECNOTFOUND);
    read.Run();
}

} // namespace kartei
