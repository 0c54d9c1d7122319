// How a cursor reaches the records and BLOB blocks of its table.

#include "engine/cursor/Cursor.h"

#include <algorithm>
#include <utility>

namespace kartei {

// Asked when a record or page isn't in memory.
bool TKarteiCursor::ReadLockTableForChanges() {
    return NeedsLocks() && FTableManager->ReadLockTable();
}

// Whoever goes on where the last records ended gets twice as many: one record costs one short read,
// and a walk through the table few long ones. Even the short one has brought some neighbours.
int TKarteiCursor::CalcReadAheadRecords(int count, TKarteiDirection direction) {
    const int neighbours = TKarteiFilePieces::PieceSize / PhysicalRecordSize();
    const int distance = FReadNumber - FReadAheadNext;
    const bool goesOn = direction == dirBackward ? distance <= 0 && distance >= -neighbours
                                                 : distance >= 0 && distance <= neighbours;
    const int wanted = goesOn ? 2 * std::max(FReadAheadCount, neighbours) : ReadAheadRecords;
    FReadAheadCount = std::clamp(wanted, 1, count);
    FReadAheadNext = FReadNumber + (direction == dirBackward ? -FReadAheadCount : FReadAheadCount);
    return FReadAheadCount;
}

// Records

TKarteiHeld<TKarteiRecord> TKarteiCursor::GetTableRecord(int recordNumber,
                                                         TKarteiDirection readAhead) {
    FReadNumber = recordNumber;
    TKarteiHeld<TKarteiRecord> record(
        Data().GetRecord(this, recordNumber, readAhead != dirNone, readAhead));
    if (record && record->Status() != rsDeleted && !CachedUpdates)
        record->SetOriginalNumber(recordNumber);
    return record;
}

void TKarteiCursor::ReadRecordInto(int recordNumber, std::uint8_t* record,
                                   TKarteiDirection readAhead) {
    TKarteiHeld<TKarteiRecord> stored;
    while (!stored) stored = GetTableRecord(recordNumber, readAhead);
    stored->CopyToBuffer(record);
}

TKarteiHeld<TKarteiRecord> TKarteiCursor::TakeFreeRecordSlot() {
    const int number = Data().GetNextFreeRecordNumber();
    const bool isNew = number > PhysicalRecordsUsed();
    TKarteiHeld<TKarteiRecord> record(Data().GetRecord(nullptr, number));
    // A damaged chain of free records must not cost one that is in use.
    if (!isNew && record->Status() != rsDeleted) Data().RaiseCorruptError();
    Data().SetNextFreeRecordNumber(record->NextFreeNumber());
    record->SetOriginalNumber(number);
    return record;
}

void TKarteiCursor::FreeRecordSlot(TKarteiRecord& record) {
    record.SetStatus(rsDeleted);
    if (CachedUpdates) return; // the record stays findable by its number
    const int next = Data().GetNextFreeRecordNumber();
    record.SetNextFreeNumber(next > Data().IOBlocksUsed() ? 0 : next);
    Data().SetNextFreeRecordNumber(record.Number());
}

// BLOB blocks

TKarteiHeld<TKarteiBlock> TKarteiCursor::GetTableBlock(int blockNumber, int readAheadBlocks) {
    FReadAheadBlocks = readAheadBlocks;
    return TKarteiHeld<TKarteiBlock>(
        Blob().GetBlock(this, blockNumber, readAheadBlocks > 1, dirForward));
}

TKarteiHeld<TKarteiBlock> TKarteiCursor::AllocateBlobBlock() {
    TKarteiHeld<TKarteiBlock> block(Blob().GetBlock(nullptr, Blob().GetNextFreeBlockNumber()));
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

} // namespace kartei
