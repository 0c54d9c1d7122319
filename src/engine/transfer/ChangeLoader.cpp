/*
 * Writes one collected change at a time to the cursor's table. The header that the record had when
 * the user read it decides between insert, update and delete, and its ID and hash show whether the
 * stored record is still the same. A failed change goes to the handler, whose answer repeats it,
 * skips it or ends the work. FStored is shared by these steps: each look at the table refills it,
 * for the comparison, the edit and the handler.
 */
#include "engine/transfer/ChangeLoader.h"

#include "base/Abort.h"
#include "engine/cursor/FieldExpressions.h"

namespace kartei {

void TKarteiChangeLoader::Apply(std::uint8_t* change) {
    // A copy, since CacheError() may replace its hash before a retry. The hash in `change` stays
    // as the user read it.
    TKarteiRecordHeader seenHeader = TKarteiCursor::RecordHeader(change);
    const bool isDeleted = seenHeader.Status == rsDeleted;
    if (isDeleted && seenHeader.Number == 0) return; // the table has never had this record
    const TKarteiCacheOperation operation = isDeleted                ? coDelete
                                            : seenHeader.Number == 0 ? coInsert
                                                                     : coUpdate;
    for (bool retrying = false;; retrying = true) {
        try {
            return ApplyOrThrow(operation, seenHeader, change);
        } catch (const std::exception& error) {
            // crContinue skips only this change. crFail, which is also the answer without a
            // handler, passes the original exception on to the caller.
            const TKarteiCacheResponse response =
                CacheError(operation, seenHeader, change, error, retrying);
            if (response == crContinue) return;
            if (response == crAbort) Abort();
            if (response != crRetry) throw;
        }
    }
}

// Returns false if the record was deleted since the user read it.
bool TKarteiChangeLoader::LocateAndReadStored(const TKarteiRecordHeader& seenHeader) {
    // If the record isn't found, FStored stays cleared, so the handler doesn't get the record of
    // an earlier change.
    FCursor.ClearRecord(FStored.data());
    if (seenHeader.Number < 1) return false;
    FCursor.ReadLockTable();
    TKarteiScopeGuard unlock([&] { FCursor.ReadUnlockTable(); });
    bool exists = seenHeader.Number <= FCursor.PhysicalRecordsUsed();
    if (exists) {
        FCursor.SetCurrentRecord(seenHeader.Number);
        const auto currentHeader = TKarteiCursor::RecordHeader(FCursor.CurrentRecordBuffer());
        // The number alone doesn't identify a record: if another record has this number now, its
        // ID differs, and the seen record counts as deleted.
        exists = currentHeader.Status != rsDeleted && int(currentHeader.ID) == int(seenHeader.ID);
    }
    if (exists) std::copy_n(FCursor.CurrentRecordBuffer(), FStored.size(), FStored.data());
    unlock.Run();
    return exists;
}

// Applies the change. Throws if another user has changed the record since this user read it. The
// cursor repeats this check when it locks the record.
void TKarteiChangeLoader::ApplyOrThrow(TKarteiCacheOperation operation,
                                       const TKarteiRecordHeader& seenHeader,
                                       std::uint8_t* change) {
    if (operation == coInsert) return FCursor.AppendRecord(change, {.RefreshFilter = false});
    // The order matters: LocateAndReadStored() fills FStored, whose hash is compared next. A
    // deleted record and a changed one raise the same error, but a retry can only succeed for the
    // changed one, whose new hash CacheError() takes over.
    if (!LocateAndReadStored(seenHeader) ||
        TMD5Digest(TKarteiCursor::RecordHeader(FStored.data()).Hash) != TMD5Digest(seenHeader.Hash))
        FCursor.RaiseTableError(KARTEI_KEYORRECDELETED);
    if (operation == coDelete)
        FCursor.DeleteRecord(FStored.data(), false);
    else
        Update(seenHeader.Number, change);
}

// Starts from the record as it is stored and replaces only the fields in FFields, so the others
// keep the table's values. The edit begins with FStored, the state that passed the comparison.
void TKarteiChangeLoader::Update(int number, const std::uint8_t* change) {
    {
        auto read = FCursor.ReadAccess();
        FCursor.SetCurrentRecord(number);
        FCursor.BeginEdit(FStored.data());
        read.Run();
    }
    TKarteiBytes record(FCursor.CurrentRecordBuffer(),
                        FCursor.CurrentRecordBuffer() + FCursor.RecordSize());
    // Runs after success as well as after an exception, so neither blob handles nor an open edit
    // remain for the next change.
    TKarteiScopeGuard end([&] {
        FCursor.ReleaseBlobHandles(record.data(), fnCursor);
        FCursor.CancelRecord();
    });
    std::uint8_t value[ValueBufferSize];
    for (const int fieldPos : FFields) {
        if (FCursor.GetFieldDefinitionByPos(fieldPos).DataType == dtBlob)
            CopyBlob(fieldPos, change, record.data());
        else
            FCursor.PutField(fieldPos, record.data(),
                             FCursor.GetField(fieldPos, change, value) ? value : nullptr);
    }
    FCursor.ModifyRecord(record.data(), {.RefreshFilter = false});
    end.Run();
}

void TKarteiChangeLoader::CopyBlob(int fieldPos, const std::uint8_t* change, std::uint8_t* record) {
    const TKarteiFieldDefinition& field = FCursor.GetFieldDefinitionByPos(fieldPos);
    const TKarteiBytes content = ReadBlobContent(FCursor, field, change);
    // Equal content is left alone, so an unchanged blob is neither opened nor written.
    if (content == ReadBlobContent(FCursor, field, record)) return;
    if (!FCursor.ValidBlobHandle(fieldPos, record)) FCursor.OpenBlob(fieldPos, record, bmReadWrite);
    // Without this, shorter content would leave the old end: 10 bytes written over 30 would keep
    // 20 old ones.
    FCursor.TruncateBlob(fieldPos, record, 0);
    FCursor.PutBlob(fieldPos, record, 0, content.data(), static_cast<int>(content.size()));
}

// Calls OnCacheError with the record as it is stored now.
TKarteiCacheResponse TKarteiChangeLoader::CacheError(TKarteiCacheOperation operation,
                                                     TKarteiRecordHeader& seenHeader,
                                                     std::uint8_t* change,
                                                     const std::exception& error, bool retrying) {
    if (!FCursor.OnCacheError) return crFail;
    // If another user has changed the record, a retry overwrites his changes.
    if (LocateAndReadStored(seenHeader) && ConvertExceptionToCode(error) == KARTEI_KEYORRECDELETED)
        seenHeader.Hash = TKarteiCursor::RecordHeader(FStored.data()).Hash;
    // The handler gets FStored and may open blobs in it, so their handles are released only after
    // it returns or throws.
    const TKarteiScopeGuard release([&] { FCursor.ReleaseBlobHandles(FStored.data(), fnCursor); });
    return FCursor.OnCacheError(seenHeader.Number, change, FStored.data(), error, operation,
                                retrying);
}

} // namespace kartei
