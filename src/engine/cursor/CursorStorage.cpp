// Reads and allocates records and BLOB blocks for a cursor, and completes inserts after a crash.

#include "engine/cursor/Cursor.h"

#include "engine/cursor/TextIndex.h"

#include <algorithm>
#include <utility>

namespace kartei {

// Called if a record or page isn't in memory. Returns whether another user has changed the table.
bool TKarteiCursor::ReadLockTableForChanges() {
    return NeedsLocks() && FTableManager->ReadLockTable();
}

// Returns how many records to read ahead. Doubles the number if reading continues near the end of
// the last read-ahead.
int TKarteiCursor::CalcReadAheadRecords(int count, TKarteiDirection direction) {
    const int neighbours = TKarteiFilePieces::PieceSize / PhysicalRecordSize();
    const int distance = FReadNumber - FReadAheadNext;
    const bool continuesLastRead = direction == dirBackward
                                       ? distance <= 0 && distance >= -neighbours
                                       : distance >= 0 && distance <= neighbours;
    const int wanted =
        continuesLastRead ? 2 * std::max(FReadAheadCount, neighbours) : ReadAheadRecords;
    FReadAheadCount = std::clamp(wanted, 1, count);
    FReadAheadNext = FReadNumber + (direction == dirBackward ? -FReadAheadCount : FReadAheadCount);
    return FReadAheadCount;
}

// Records

TKarteiHeld<TKarteiRecord> TKarteiCursor::GetTableRecord(int recordNumber,
                                                         TKarteiDirection readAhead) {
    CheckLocal();
    FReadNumber = recordNumber;
    TKarteiHeld<TKarteiRecord> record(
        Data().GetRecord(this, recordNumber, readAhead != dirNone, readAhead));
    if (record && record->Status() != rsDeleted && !CachedUpdates)
        record->SetOriginalNumber(recordNumber);
    return record;
}

bool TKarteiCursor::TryCopyTableRecord(int recordNumber, std::uint8_t* record,
                                       TKarteiDirection readAhead) {
    CheckLocal();
    if (Data().CopyRecordIfCached(recordNumber, record)) {
        if (*record != rsDeleted && !CachedUpdates)
            StoreValue<std::int32_t>(record + 1, recordNumber);
        return true;
    }
    const TKarteiHeld<TKarteiRecord> stored = GetTableRecord(recordNumber, readAhead);
    if (stored) stored->CopyToBuffer(record);
    return bool(stored);
}

void TKarteiCursor::ReadRecordInto(int recordNumber, std::uint8_t* record,
                                   TKarteiDirection readAhead) {
    while (!TryCopyTableRecord(recordNumber, record, readAhead)) continue;
}

TKarteiHeld<TKarteiRecord> TKarteiCursor::TakeFreeRecordSlot() {
    const int number = Data().GetNextFreeRecordNumber();
    const bool isNew = number > PhysicalRecordsUsed();
    TKarteiHeld<TKarteiRecord> record(Data().GetRecord(nullptr, number));
    // A damaged chain of free records can lead to a record in use.
    if (!isNew && record->Status() != rsDeleted) Data().RaiseCorruptError();
    Data().SetNextFreeRecordNumber(record->NextFreeNumber());
    record->SetOriginalNumber(number);
    return record;
}

void TKarteiCursor::FreeRecordSlot(TKarteiRecord& record) {
    record.SetStatus(rsDeleted);
    if (CachedUpdates) return; // keeps the slot: the deletion must still be applied
    const int next = Data().GetNextFreeRecordNumber();
    record.SetNextFreeNumber(next > Data().IOBlocksUsed() ? 0 : next);
    Data().SetNextFreeRecordNumber(record.Number());
}

// BLOB blocks

TKarteiHeld<TKarteiBlock> TKarteiCursor::GetTableBlock(int blockNumber, int readAheadBlocks) {
    CheckLocal();
    FReadAheadBlocks = readAheadBlocks;
    return TKarteiHeld<TKarteiBlock>(
        Blob().GetBlock(this, blockNumber, readAheadBlocks > 1, dirForward));
}

TKarteiHeld<TKarteiBlock> TKarteiCursor::AllocateBlobBlock() {
    TKarteiHeld<TKarteiBlock> block(Blob().GetBlock(nullptr, Blob().GetNextFreeBlockNumber()));
    // A damaged chain of free blocks can lead to a block of a BLOB.
    if (block->Signature() != 0 || block->PrevNumber() != 0) Blob().RaiseCorruptError();
    Blob().SetNextFreeBlockNumber(block->NextNumber());
    return block;
}

// The primary index of a table whose index file was lost

void TKarteiCursor::RebuildPrimaryIndex() {
    auto write = WriteAccess();
    if (FTableManager->MissingIndex()) { // else another PC has just done it
        BuildPrimaryIndexKeys();
        FlushBuffers(false, false, true, true, false);
    }
    write.Run();
}

void TKarteiCursor::BuildPrimaryIndexKeys() {
    TKarteiKey key;
    int count = 0;
    for (int number = 1; number <= PhysicalRecordsUsed(); number++) {
        const TKarteiHeld<TKarteiRecord> record(
            Data().GetRecord(nullptr, number, true, dirForward));
        if (record->Status() == rsDeleted) continue;
        Keys(PrimaryIndexPos).GetKeyValues(record->Buffer(), key);
        Tree(PrimaryIndexPos).AddKey(key, number);
        count++;
    }
    Data().SetRecordCount(count);
}

// Completing inserts after a crash
//
// A crash can leave a new record that the data file's header doesn't count and the indexes don't
// contain. The journal repairs this, but not after a power cut, or if a full cache wrote the record
// early. The table might then fail to open, refuse new records or never show this record. So the
// next cursor completes the insert.

bool TKarteiCursor::HasMissingKeys() {
    return FIndexPos == PrimaryIndexPos && !Keys().Definition().NoKeyStatistics &&
           TotalRecordCount() > 0 &&
           Walk([](TKarteiIndexTree& tree) { return tree.KeyCount(); }) < TotalRecordCount();
}

void TKarteiCursor::ResolveCrashedInserts() {
    const auto isSound = [&] { return Data().GetSize() <= Data().FileSize() && !HasMissingKeys(); };
    if (ReadOnly || InTransaction() || isSound()) return;
    ReadLockTableForChanges(); // now no other user is inserting
    if (isSound()) return;
    try {
        auto write = WriteAccess();
        TKarteiScopeGuard discardChanges([&] { FTableManager->DiscardChanges(); });
        for (const auto& unfinished : Data().ReadUnfinishedRecords()) {
            TKarteiHeld<TKarteiRecord> record(Data().GetRecord(nullptr, PhysicalRecordsUsed() + 1));
            record->CopyBuffer(unfinished->Buffer());
            ResolveCrashedInsert(*record);
        }
        if (HasMissingKeys()) CompleteAllIndexes();
        FlushBuffers(false, false, false, false, false);
        discardChanges.Dismiss();
        Index().TruncateBehindLastBlock();
        if (BlobFieldCount() > 0) Blob().TruncateBehindLastBlock();
        write.Run();
    } catch (const EKarteiEngineError&) {
        // Ignores the error, so that readable records are shown. The rest needs a repair.
    }
}

// Completes an insert into a free slot after a crash. Free slots form a linked list, and the new
// record has overwritten its slot's link. So empties the list: the other free slots stay unused.
void TKarteiCursor::ResolveCrashedInsertInFreeSlot() {
    const int number = Data().GetNextFreeRecordNumber();
    if (!NeedsLocks() || InTransaction() || number > PhysicalRecordsUsed()) return;
    TKarteiHeld<TKarteiRecord> record(Data().GetRecord(nullptr, number));
    if (!Data().IsUnfinished(*record)) return;
    TKarteiScopeGuard discardChanges([&] { FTableManager->DiscardChanges(); });
    Data().SetNextFreeRecordNumber(0);
    ResolveCrashedInsert(*record);
    record.reset();
    FlushBuffers(false, false, false, false, false);
    discardChanges.Dismiss();
}

void TKarteiCursor::ResolveCrashedInsert(TKarteiRecord& record) {
    record.SetOriginalNumber(record.Number());
    if (BlobFieldCount() > 0) DropUnfinishedBlobs(record.Buffer());
    SetRecordID(record.Buffer(), true);
    try {
        CheckUniqueKeys(record.Buffer(), nullptr);
    } catch (const EKarteiEngineError& e) {
        if (e.ErrorCode != KARTEI_KEYVIOL) throw;
        // Another record has the same key: after the crash, the user has entered the data again.
        // Discards this record, which the crash has left unfinished.
        return FreeRecordSlot(record);
    }
    if (FHasAutoIncFields) SetAutoIncFields(record.Buffer(), true);
    Data().IncRecordCount();
    TKarteiKey key;
    for (int pos = PrimaryIndexPos; pos <= IndexCount(); pos++) {
        Keys(pos).GetKeyValues(record.Buffer(), key);
        Tree(pos).AddKey(key, record.Number());
    }
    TextIndex().AddTextIndexEntries(record.Buffer(), record.Number());
}

void TKarteiCursor::CompleteAllIndexes() {
    TKarteiKey key;
    for (int number = 1; number <= PhysicalRecordsUsed(); number++) {
        const TKarteiHeld<TKarteiRecord> record(
            Data().GetRecord(nullptr, number, true, dirForward));
        if (record->Status() == rsDeleted) continue;
        for (int pos = PrimaryIndexPos; pos <= IndexCount(); pos++) {
            Keys(pos).GetKeyValues(record->Buffer(), key);
            if (!Tree(pos).KeyExists(key)) Tree(pos).AddKey(key, number);
        }
    }
    TextIndex().AddAllEntries();
}

} // namespace kartei
