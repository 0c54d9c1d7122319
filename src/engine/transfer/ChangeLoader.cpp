#include "engine/transfer/ChangeLoader.h"

#include "base/Abort.h"
#include "engine/cursor/FieldExpressions.h"

namespace kartei {

void TKarteiChangeLoader::Apply(std::uint8_t* change) {
    TKarteiRecordHeader seen = TKarteiCursor::RecordHeader(change);
    const bool isDeleted = seen.Status == rsDeleted;
    if (isDeleted && seen.Number == 0) return; // the table has never had it
    const TKarteiCacheOperation operation = isDeleted          ? coDelete
                                            : seen.Number == 0 ? coInsert
                                                               : coUpdate;
    for (bool retrying = false;; retrying = true) {
        try {
            return Try(operation, seen, change);
        } catch (const std::exception& error) {
            const TKarteiCacheResponse response =
                CacheError(operation, seen, change, error, retrying);
            if (response == crContinue) return;
            if (response == crAbort) Abort();
            if (response != crRetry) throw;
        }
    }
}

// False when it is gone. Else the cursor stands on it.
bool TKarteiChangeLoader::ReadStored(const TKarteiRecordHeader& seen) {
    FCursor.ClearRecord(FStored.data());
    if (seen.Number < 1) return false;
    FCursor.ReadLockTable();
    TKarteiScopeGuard unlock([&] { FCursor.ReadUnlockTable(); });
    bool isThere = seen.Number <= FCursor.PhysicalRecordsUsed();
    if (isThere) {
        FCursor.SetCurrentRecord(seen.Number);
        const auto now = TKarteiCursor::RecordHeader(FCursor.CurrentRecordBuffer());
        isThere = now.Status != rsDeleted && int(now.ID) == int(seen.ID);
    }
    if (isThere) std::copy_n(FCursor.CurrentRecordBuffer(), FStored.size(), FStored.data());
    unlock.Run();
    return isThere;
}

// What others do after the comparison here is found under the record's lock.
void TKarteiChangeLoader::Try(TKarteiCacheOperation operation, const TKarteiRecordHeader& seen,
                              std::uint8_t* change) {
    if (operation == coInsert) return FCursor.AppendRecord(change, {.RefreshFilter = false});
    if (!ReadStored(seen) ||
        TMD5Digest(TKarteiCursor::RecordHeader(FStored.data()).Hash) != TMD5Digest(seen.Hash))
        FCursor.RaiseTableError(KARTEI_KEYORRECDELETED);
    if (operation == coDelete)
        FCursor.DeleteRecord(FStored.data(), false);
    else
        Update(seen.Number, change);
}

void TKarteiChangeLoader::Update(int number, const std::uint8_t* change) {
    {
        auto read = FCursor.ReadAccess();
        FCursor.SetCurrentRecord(number);
        FCursor.BeginEdit(FStored.data());
        read.Run();
    }
    TKarteiBytes record(FCursor.CurrentRecordBuffer(),
                        FCursor.CurrentRecordBuffer() + FCursor.RecordSize());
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

// Into the blocks that the record has.
void TKarteiChangeLoader::CopyBlob(int fieldPos, const std::uint8_t* change, std::uint8_t* record) {
    const TKarteiFieldDefinition& field = FCursor.GetFieldDefinitionByPos(fieldPos);
    const TKarteiBytes content = ReadBlobContent(FCursor, field, change);
    if (content == ReadBlobContent(FCursor, field, record)) return;
    if (!FCursor.ValidBlobHandle(fieldPos, record)) FCursor.OpenBlob(fieldPos, record, bmReadWrite);
    FCursor.TruncateBlob(fieldPos, record, 0);
    FCursor.PutBlob(fieldPos, record, 0, content.data(), static_cast<int>(content.size()));
}

// Whoever has been shown the record has seen it.
TKarteiCacheResponse TKarteiChangeLoader::CacheError(TKarteiCacheOperation operation,
                                                     TKarteiRecordHeader& seen,
                                                     std::uint8_t* change,
                                                     const std::exception& error, bool retrying) {
    if (!FCursor.OnCacheError) return crFail;
    if (ReadStored(seen) && ConvertExceptionToCode(error) == KARTEI_KEYORRECDELETED)
        seen.Hash = TKarteiCursor::RecordHeader(FStored.data()).Hash;
    const TKarteiScopeGuard release([&] { FCursor.ReleaseBlobHandles(FStored.data(), fnCursor); });
    return FCursor.OnCacheError(seen.Number, change, FStored.data(), error, operation, retrying);
}

} // namespace kartei
