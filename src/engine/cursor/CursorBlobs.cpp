// BLOB fields: their contents in memory while they are open, and the chains of blocks that hold
// them in the BLOB file.
//
// A record and the first block of its BLOB have the same signature, which changes whenever the BLOB
// is written. So a reader notices a BLOB that doesn't match the record it has read.

#include "engine/cursor/Cursor.h"

#include "engine/cursor/BlobSlot.h"
#include "engine/cursor/FieldExpressions.h"
#include "engine/session/EngineManager.h"

#include <algorithm>
#include <span>

namespace kartei {

namespace {

// Moves BLOB contents between records, buffers in memory and chains of blocks. The slot of a BLOB
// field holds a reference: a positive one is the first block's number, 0 means there are no
// blocks, and a negative one is the negated handle of an open buffer in FBlobBuffers. Opening
// reads the chain into a buffer and puts its handle into the record; changes then touch the buffer
// alone until the record is written. Writing needs a fixed order: UpdateBlobSignatures selects the
// changed buffers, WriteDirtyBlobs stores them and sets their block numbers, and UpdateBlobBlocks
// replaces the handles in the record by those numbers.
bool IsBlockNumber(const TKarteiCursor& cursor, int blockNumber) {
    return blockNumber >= 1 && blockNumber <= cursor.PhysicalBlocksUsed();
}

// Rounds up, so that a partly filled last block counts: with a capacity of 1000, 2001 bytes need 3
// blocks, 2000 need 2, and 0 bytes need none.
int BlocksFor(const TKarteiCursor& cursor, std::int64_t bytes) {
    const int capacity = cursor.BlobBlockBufferSize();
    return static_cast<int>((bytes + capacity - 1) / capacity);
}

// Reading

void ReadChain(TKarteiCursor& cursor, TKarteiHeld<TKarteiBlock> block,
               std::span<std::uint8_t> content) {
    const int capacity = cursor.BlobBlockBufferSize();
    const std::size_t total = content.size();
    std::vector<int> numbers;
    // Each pass must deliver all the bytes wanted from its block, or an error ends the loop. So
    // even a chain that runs in a circle ends once the total is reached. With a total of 0, the
    // first pass reads nothing and leaves.
    for (std::size_t done = 0;;) {
        numbers.push_back(block->Number());
        const int wanted = static_cast<int>(std::min<std::size_t>(capacity, total - done));
        done += block->GetBlockData(0, wanted, content.data() + done);
        if (done == total) break;
        const int next = block->NextNumber();
        // Content is still missing here, so the chain must go on and this block must have been
        // full.
        if (next == 0 || block->Length() < wanted) cursor.RaiseTableError(KARTEI_ENDOFBLOB);
        if (!IsBlockNumber(cursor, next)) cursor.RaiseTableError(KARTEI_MEMOCORRUPT);
        block = cursor.GetTableBlock(next, BlocksFor(cursor, total - done));
        // Without the block the reading can't go on. ReadBlobIfUnchanged catches this and reports
        // the BLOB as changed, which leads to a second attempt under the lock.
        if (!block) throw TKarteiRestart();
    }
    std::sort(numbers.begin(), numbers.end()); // to find circles in a damaged chain
    // Sorting brings equal numbers together: the blocks 4, 7, 4 become 4, 4, 7, and the
    // neighbouring 4s show that a block was read twice.
    if (std::adjacent_find(numbers.begin(), numbers.end()) != numbers.end())
        cursor.RaiseTableError(KARTEI_MEMOCORRUPT);
}

// Returns false if another user has written the BLOB since the record was read.
bool ReadBlobIfUnchanged(TKarteiCursor& cursor, const TBlobSlot& slot, TKarteiBlobBuffer& blob) {
    // The buffer takes over the block number and signature even if the field is null, since
    // FreeBlob puts them back into the record and a later write reuses the blocks.
    blob.BlockNumber = slot.Reference;
    blob.Signature = slot.Signature;
    blob.Buffer.clear();
    if (blob.BlockNumber == 0) return true;
    // A number out of range isn't reported as damage yet, because the record may simply be out of
    // date. ReadBlobUnlessDeleted raises the error if the second attempt fails too.
    if (!IsBlockNumber(cursor, blob.BlockNumber)) return false;
    TKarteiHeld<TKarteiBlock> block = cursor.GetTableBlock(blob.BlockNumber);
    if (!block || block->Signature() != blob.Signature) return false;
    // A null field can still own blocks, left from an emptied BLOB or a deleted record. Their
    // content doesn't count, so the buffer stays empty.
    if (!slot.HasValue) return true;
    blob.Buffer.resize(cursor.Blob().StoredLength(*block));
    try {
        ReadChain(cursor, std::move(block), blob.Buffer);
    } catch (const TKarteiRestart&) {
        return false;
    }
    // The chain holds the bytes as TBlobWriter stored them, possibly compressed, so the stored
    // length above can differ from the size that callers see.
    blob.DecompressBuffer(cursor.Engine());
    return true;
}

// Returns false if the record is gone. If another user has changed it, reads it again under the
// lock, so that record and BLOB match.
bool ReadBlobUnlessDeleted(TKarteiCursor& cursor, const TKarteiRecordHeader& header,
                           TBlobSlot& slot, TKarteiBlobBuffer& blob) {
    if (ReadBlobIfUnchanged(cursor, slot, blob)) return true;
    cursor.ReadLockTableForChanges();
    // The number comes from a record read earlier, so it is checked again under the lock before it
    // is used for reading.
    if (header.Number < 1 || header.Number > cursor.PhysicalRecordsUsed()) return false;
    // The record is read into a buffer of its own. The caller's record keeps its other fields, and
    // just the slot is handed back.
    std::vector<std::uint8_t> record(cursor.RecordSize());
    cursor.ReadRecordInto(header.Number, record.data());
    const TKarteiRecordHeader currentHeader = cursor.RecordHeader(record.data());
    // The same place can hold another record by now. The ID tells them apart, so that the BLOB of
    // a stranger isn't returned.
    if (currentHeader.Status == rsDeleted || int(currentHeader.ID) != int(header.ID)) return false;
    slot = LoadSlot(blob.FieldDefinition, record.data());
    // Under the lock nobody else can be writing, so a mismatch that remains means damage and not a
    // change.
    if (!ReadBlobIfUnchanged(cursor, slot, blob)) cursor.RaiseTableError(KARTEI_MEMOCORRUPT);
    return true;
}

} // namespace

TKarteiBytes ReadBlobContent(TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                             const std::uint8_t* record) {
    const TBlobSlot slot = LoadSlot(field, record);
    // An open BLOB is taken from memory, so the caller sees changes that aren't in the file yet.
    return slot.Reference < 0 ? cursor.FindBlobBuffer(slot.Handle()).Buffer
                              : cursor.ReadClosedBlob(field, record);
}

TKarteiBytes TKarteiCursor::ReadClosedBlob(const TKarteiFieldDefinition& field,
                                           const std::uint8_t* record) {
    auto read = KeepReadLock();
    if (Session().StrictChangeDetection) ReadLockTableForChanges();
    TBlobSlot slot = LoadSlot(field, record);
    TKarteiBlobBuffer blob(field);
    // A deleted record gives empty content here, whereas OpenClosedBlob raises an error for it.
    if (!ReadBlobUnlessDeleted(*this, RecordHeader(record), slot, blob)) blob.Buffer.clear();
    read.Run();
    // The move is needed because a member of a local object would otherwise be copied on return.
    return std::move(blob.Buffer);
}

// Opening and closing

int TKarteiCursor::OpenBlob(int fieldNum, std::uint8_t* record, TKarteiBlobMode mode,
                            TKarteiNumbering numbering, bool systemBlob) {
    const TKarteiFieldDefinition& field = GetFieldDefinition(fieldNum, numbering);
    if (field.DataType != dtBlob)
        RaiseError(KARTEI_NOTABLOB, {.TableName = ProperTableName(),
                                     .DatabaseName = ProperDatabaseName(),
                                     .FieldName = field.FieldName.Str()});
    const TBlobSlot slot = LoadSlot(field, record);
    if (slot.Reference >= 0)
        return OpenClosedBlob(fieldNum, record, mode, numbering, systemBlob).Size();
    TKarteiBlobBuffer* const openBlob = FBlobBuffers.FindObject(slot.Handle());
    if (!openBlob) RaiseTableError(KARTEI_INVALIDBLOBOFFSET);
    // The caller takes over the use that the engine had counted. With a UseCount of 1 it stays 1,
    // and the caller's single FreeBlob closes the BLOB; counting once more would leave it open.
    if (mode == bmReadWrite && openBlob->EngineAllocated && !systemBlob)
        openBlob->EngineAllocated = false; // now the caller frees the BLOB, not the engine
    else
        openBlob->UseCount++;
    // The mode is only ever raised from reading to writing. A further opening for reading doesn't
    // take the right to write from an earlier one, and a bmCopy buffer stays a copy.
    if (mode == bmReadWrite && openBlob->OpenMode == bmRead) openBlob->OpenMode = bmReadWrite;
    return openBlob->Size();
}

TKarteiBlobBuffer& TKarteiCursor::OpenClosedBlob(int fieldNum, std::uint8_t* record,
                                                 TKarteiBlobMode mode, TKarteiNumbering numbering,
                                                 bool systemBlob) {
    const TKarteiFieldDefinition& field = GetFieldDefinition(fieldNum, numbering);
    TBlobSlot slot = LoadSlot(field, record);
    auto read = ReadAccess();
    auto blob = std::make_unique<TKarteiBlobBuffer>(field);
    const TKarteiRecordHeader header = RecordHeader(record);
    // The record is changed only after the reading has succeeded, so an error here leaves its slot
    // as it was.
    if (!ReadBlobUnlessDeleted(*this, header, slot, *blob)) RaiseTableError(KARTEI_KEYORRECDELETED);
    read.Run();
    blob->RecordNumber = header.Number;
    blob->OpenMode = mode;
    blob->EngineAllocated = systemBlob;
    blob->UseCount = 1;
    // The reference is taken before the pointer is moved away; the buffer itself stays where it
    // is.
    TKarteiBlobBuffer& opened = *blob;
    slot.HasValue = opened.Size() > 0;
    // The negated handle marks the BLOB as open: handle 3 is stored as -3, which can't be mistaken
    // for block 3.
    slot.Reference = -AddBlobBuffer(std::move(blob));
    StoreSlot(field, record, slot);
    return opened;
}

int TKarteiCursor::AddBlobBuffer(std::unique_ptr<TKarteiBlobBuffer> blob) {
    try {
        // The list throws a runtime_error if it can't take another buffer, and callers get this as
        // the error for too many open BLOBs.
        return FBlobBuffers.AddObject(std::move(blob)).Handle();
    } catch (const std::runtime_error&) {
        RaiseTableError(KARTEI_OPENBLOBLIMIT);
    }
}

// Raises an error for an unknown handle. Code that has to cope with closed BLOBs asks
// FBlobBuffers.FindObject instead and tests for null.
TKarteiBlobBuffer& TKarteiCursor::FindBlobBuffer(int handle) const {
    TKarteiBlobBuffer* const blob = FBlobBuffers.FindObject(handle);
    if (!blob) RaiseTableError(KARTEI_INVALIDBLOBHANDLE);
    return *blob;
}

bool TKarteiCursor::ValidBlobHandle(int fieldNum, const std::uint8_t* record,
                                    TKarteiNumbering numbering) const {
    const TBlobSlot slot = LoadSlot(GetFieldDefinition(fieldNum, numbering), record);
    return FBlobBuffers.FindObject(slot.Handle()) != nullptr;
}

void TKarteiCursor::FreeBlob(int fieldNum, std::uint8_t* record, TKarteiNumbering numbering,
                             bool systemBlob) {
    FreeBlob(GetFieldDefinition(fieldNum, numbering), record);
}

void TKarteiCursor::FreeBlob(const TKarteiFieldDefinition& field, std::uint8_t* record) {
    TBlobSlot slot = LoadSlot(field, record);
    TKarteiBlobBuffer& blob = FindBlobBuffer(slot.Handle());
    // Each opening that was counted needs its own FreeBlob. Until the last one, the record keeps
    // the handle and the buffer stays.
    if (--blob.UseCount > 0) return;
    // The slot gets back the block number and signature before the buffer is removed, as they are
    // kept there while the BLOB is open. Changes that weren't written are lost with the buffer.
    slot.Reference = blob.BlockNumber;
    slot.Signature = blob.Signature;
    StoreSlot(field, record, slot);
    RemoveBlobBuffer(blob.Handle());
}

void TKarteiCursor::RemoveBlobBuffer(int handle) {
    FBlobBuffers.RemoveObject(handle);
}

void TKarteiCursor::CancelAllBlobs(std::uint8_t* record) {
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        const TKarteiBlobBuffer* const blob =
            FBlobBuffers.FindObject(LoadSlot(field, record).Handle());
        // A changed BLOB that the caller opened stays open with its content, and the caller still
        // has to free it.
        if (blob && (!blob->IsDirty || blob->EngineAllocated)) FreeBlob(field, record);
    });
}

// Gives up one use of each open BLOB of the record, changed or not. A BLOB with further uses stays
// open.
void TKarteiCursor::ReleaseBlobHandles(std::uint8_t* record, TKarteiNumbering numbering) {
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        if (FBlobBuffers.FindObject(LoadSlot(field, record).Handle())) FreeBlob(field, record);
    });
}

// Removes buffers whatever their UseCount, and without touching records. A record that still holds
// such a handle must not be used for BLOB access afterwards.
void TKarteiCursor::FreeAllBlobs(bool forceFree) {
    for (int handle = 0; const TKarteiBlobBuffer* blob = FBlobBuffers.NextObject(handle);)
        if (forceFree || blob->EngineAllocated) RemoveBlobBuffer(handle);
}

// Loads the BLOBs into memory, so that their content can be read through the record without the
// file. In the mode bmCopy they can't be changed, and UpdateBlobSignatures doesn't select them for
// writing. A BLOB that is open already keeps its mode.
void TKarteiCursor::CreateBlobCopies(std::uint8_t* record, TKarteiNumbering numbering) {
    const int count = numbering == fnStored ? PhysicalFieldCount() : FieldCount();
    for (int i = 1; i <= count; i++) {
        const TKarteiFieldDefinition& field =
            numbering == fnStored ? GetPhysicalFieldDefinitionByPos(i) : GetFieldDefinitionByPos(i);
        if (field.DataType == dtBlob)
            OpenBlob(AlteringStructure ? int(field.FieldNum) : i, record, bmCopy, numbering);
    }
}

// The content of an open BLOB

int TKarteiCursor::GetBlobSize(int fieldNum, const std::uint8_t* record,
                               TKarteiNumbering numbering) {
    return FindBlobBuffer(LoadSlot(GetFieldDefinition(fieldNum, numbering), record).Handle())
        .Size();
}

int TKarteiCursor::GetBlob(int fieldNum, const std::uint8_t* record, int offset, void* buffer,
                           int readBytes, TKarteiNumbering numbering) {
    const TKarteiBlobBuffer& blob =
        FindBlobBuffer(LoadSlot(GetFieldDefinition(fieldNum, numbering), record).Handle());
    if (offset < 0 || offset >= blob.Size() || readBytes <= 0) return 0;
    // Reading past the end is cut short: of a BLOB with 10 bytes, 5 bytes from offset 8 give 2.
    // The return value tells how many bytes of the buffer are filled.
    const int count = std::min(readBytes, blob.Size() - offset);
    std::copy_n(blob.Buffer.data() + offset, count, static_cast<std::uint8_t*>(buffer));
    return count;
}

// Changes the content, unless the BLOB is open for reading only, and updates the field's null flag.
template <class TChange>
void TKarteiCursor::ChangeBlobIfWritable(int fieldNum, std::uint8_t* record,
                                         TKarteiNumbering numbering, TChange change) {
    const TKarteiFieldDefinition& field = GetFieldDefinition(fieldNum, numbering);
    TBlobSlot slot = LoadSlot(field, record);
    TKarteiBlobBuffer& blob = FindBlobBuffer(slot.Handle());
    // Without the right to write, the call does nothing and raises no error.
    if (blob.OpenMode != bmReadWrite) return;
    change(blob);
    blob.IsDirty = true;
    // Empty content and null are the same for a BLOB field, so truncating to 0 bytes makes the
    // field null.
    slot.HasValue = blob.Size() > 0;
    StoreSlot(field, record, slot);
    // This comes after the slot is stored, so that the expressions see the new null flag.
    if (numbering == fnCursor) CalcExpressionFields(record);
}

void TKarteiCursor::PutBlob(int fieldNum, std::uint8_t* record, int offset, const void* buffer,
                            int writeBytes, TKarteiNumbering numbering) {
    // The subtraction can't overflow, while offset + writeBytes could. With offset 2000000000, at
    // most 147483647 bytes may follow, so that the sum used below fits an int.
    if (offset < 0 || writeBytes < 0 || writeBytes > INT32_MAX - offset)
        RaiseTableError(KARTEI_INVALIDBLOBOFFSET);
    ChangeBlobIfWritable(fieldNum, record, numbering, [&](TKarteiBlobBuffer& blob) {
        // Writing never shortens the BLOB: 5 bytes at offset 8 extend 10 bytes to 13, while 3
        // bytes at offset 2 leave the size at 10.
        blob.SetSize(std::max(blob.Size(), offset + writeBytes));
        std::copy_n(static_cast<const std::uint8_t*>(buffer), writeBytes,
                    blob.Buffer.data() + offset);
    });
}

void TKarteiCursor::TruncateBlob(int fieldNum, std::uint8_t* record, int newBytes,
                                 TKarteiNumbering numbering) {
    ChangeBlobIfWritable(fieldNum, record, numbering,
                         [&](TKarteiBlobBuffer& blob) { blob.SetSize(std::max(newBytes, 0)); });
}

// Steps of writing a record, under the table's write lock

// Lets the new record `dest` reuse the BLOB blocks of the deleted record `source`, in whose slot it
// is stored. The new record's open BLOBs will be written to these blocks.
void TKarteiCursor::CopyBlobBlocks(const std::uint8_t* source, std::uint8_t* dest,
                                   TKarteiNumbering numbering) {
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        TBlobSlot formerSlot = LoadSlot(field, source);
        // The new record inherits the blocks but not the content, so the field counts as null
        // until something is written.
        formerSlot.HasValue = false;
        if (!IsBlockNumber(*this, formerSlot.Reference)) formerSlot = {};
        const TBlobSlot slot = LoadSlot(field, dest);
        TKarteiBlobBuffer* const blob =
            slot.Reference < 0 ? &FindBlobBuffer(slot.Handle()) : nullptr;
        // Without a BLOB to write, the new record just keeps the old blocks for later use.
        if (!blob || blob->OpenMode == bmCopy) return StoreSlot(field, dest, formerSlot);
        blob->BlockNumber = formerSlot.Reference;
        // Even an unchanged BLOB must be written now, because its content isn't in the blocks it
        // has just been given.
        blob->IsDirty = true;
    });
}

// Gives the record's changed BLOBs new signatures, and selects them for writing.
void TKarteiCursor::UpdateBlobSignatures(std::uint8_t* record, TKarteiNumbering numbering) {
    // Handles may be left over from a write that failed, since WriteDirtyBlobs clears the list
    // only at its end.
    FBlobsToWrite.clear();
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        TBlobSlot slot = LoadSlot(field, record);
        TKarteiBlobBuffer* const blob = FBlobBuffers.FindObject(slot.Handle());
        if (!blob || !blob->IsDirty || blob->OpenMode == bmCopy) return;
        // The record and the buffer get the same number; TBlobWriter::Write then puts the buffer's
        // signature into the first block.
        slot.Signature = blob->Signature = Data().GetNextBlobSignature();
        StoreSlot(field, record, slot);
        FBlobsToWrite.push_back(blob->Handle());
    });
}

// Replaces the handles of open BLOBs by the numbers of their first blocks.
void TKarteiCursor::UpdateBlobBlocks(std::uint8_t* record, bool reuseBlockNumbers,
                                     TKarteiNumbering numbering) {
    if (reuseBlockNumbers) return;
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        TBlobSlot slot = LoadSlot(field, record);
        if (slot.Reference >= 0) return;
        // This must come after WriteDirtyBlobs. Before it, a new BLOB still has the block number
        // 0, and the record would lose the link to its content.
        slot.Reference = FindBlobBuffer(slot.Handle()).BlockNumber;
        StoreSlot(field, record, slot);
    });
}

namespace {

// Writes a BLOB to the file. GetOrAllocateBlocks gets all blocks before Write changes any, so that
// a read error changes nothing.
class TBlobWriter {
public:
    TBlobWriter(TKarteiCursor& cursor, TKarteiBlobBuffer& blob) : FCursor(cursor), FBlob(blob) {
        const int level = blob.FieldDefinition.Compression;
        if (level > 0 && blob.Size() > 0)
            FCompressed = cursor.Engine().Compress(blob.Buffer, level);
    }
    // Blocks that were allocated but not written become free again.
    ~TBlobWriter() {
        // After a successful Write the list is empty and nothing happens here. Otherwise the new
        // blocks go to the head of the free chain, last one first: with 7 and 9 new and 12 at the
        // head, 9 points to 12, then 7 to 9, and 7 becomes the head.
        for (; FBlocks.size() > FOldBlocks; FBlocks.pop_back()) {
            const int next = FCursor.Blob().GetNextFreeBlockNumber();
            FBlocks.back()->SetNextNumber(next > FCursor.PhysicalBlocksUsed() ? 0 : next);
            FCursor.Blob().SetNextFreeBlockNumber(FBlocks.back()->Number());
        }
    }
    TBlobWriter(const TBlobWriter&) = delete;
    TBlobWriter& operator=(const TBlobWriter&) = delete;

    void GetOrAllocateBlocks();
    void Write();

private:
    // An empty FCompressed means that the content is stored as it is, either without compression
    // or because there is none.
    const TKarteiBytes& Content() const { return FCompressed.empty() ? FBlob.Buffer : FCompressed; }
    void Add(TKarteiHeld<TKarteiBlock> block);

    TKarteiCursor& FCursor;
    TKarteiBlobBuffer& FBlob;
    TKarteiBytes FCompressed;
    std::vector<TKarteiHeld<TKarteiBlock>> FBlocks;
    std::size_t FOldBlocks = 0; // blocks of the old chain; the others are new
};

// Throws if the block is already held: it is then part of two chains, or of a circle.
void TBlobWriter::Add(TKarteiHeld<TKarteiBlock> block) {
    // All writers of a record hold their blocks at the same time, so a block shared by two of its
    // BLOBs is noticed as well.
    if (block->UseCount() > 1) FCursor.RaiseTableError(KARTEI_MEMOCORRUPT);
    FBlocks.push_back(std::move(block));
}

void TBlobWriter::GetOrAllocateBlocks() {
    const auto count =
        static_cast<std::size_t>(BlocksFor(FCursor, static_cast<std::int64_t>(Content().size())));
    FBlocks.reserve(std::max<std::size_t>(count, 1));
    // Reuses the BLOB's blocks. An emptied BLOB keeps them too, and its first block stores the
    // length 0.
    int next = FBlob.BlockNumber;
    // Takes no more old blocks than needed. If a chain of 5 blocks now needs 2, the other 3 stay
    // linked behind them and are found again when the BLOB grows. If it needs 7, all 5 are taken
    // and 2 are allocated.
    while (next != 0 && FBlocks.size() < std::max<std::size_t>(count, 1)) {
        if (!IsBlockNumber(FCursor, next)) FCursor.RaiseTableError(KARTEI_MEMOCORRUPT);
        Add(FCursor.GetTableBlock(next, static_cast<int>(count - FBlocks.size())));
        FOldBlocks++;
        next = FBlocks.back()->NextNumber();
    }
    while (FBlocks.size() < count) Add(FCursor.AllocateBlobBlock());
}

void TBlobWriter::Write() {
    const std::size_t capacity = FCursor.BlobBlockBufferSize();
    const TKarteiBytes& content = Content();
    for (std::size_t i = 0; i < FBlocks.size(); i++) {
        TKarteiBlock& block = *FBlocks[i];
        // Old blocks keep their links. A new block is appended to the one before it, which may be
        // the last of the old chain.
        if (i >= FOldBlocks) {
            block.SetPrevNumber(i > 0 ? FBlocks[i - 1]->Number() : 0);
            block.SetNextNumber(0);
            if (i > 0) FBlocks[i - 1]->SetNextNumber(block.Number());
        }
        block.SetSignature(i == 0 ? FBlob.Signature : 0);
        // The first block alone carries the signature and the length of the whole content as
        // stored, so compressed if it was compressed.
        block.SetTotalLength(i == 0 ? static_cast<int>(content.size()) : 0);
        // With a capacity of 1000 and 2500 bytes, the blocks get 1000, 1000 and 500 bytes, from
        // the offsets 0, 1000 and 2000.
        const std::size_t done = std::min(i * capacity, content.size());
        const std::size_t count = std::min(capacity, content.size() - done);
        block.PutBlockData(0, static_cast<int>(count), content.data() + done);
    }
    FBlob.BlockNumber = FBlocks.empty() ? 0 : FBlocks[0]->Number();
    FBlob.IsDirty = false;
    // Release the blocks in their order, since the file writes them in the order of release.
    for (TKarteiHeld<TKarteiBlock>& block : FBlocks) block.reset();
    // Tells the destructor that no block is left to be given back.
    FBlocks.clear();
}

} // namespace

bool TKarteiCursor::WriteDirtyBlobs() {
    std::vector<std::unique_ptr<TBlobWriter>> writers;
    for (const int handle : FBlobsToWrite) {
        writers.push_back(std::make_unique<TBlobWriter>(*this, FindBlobBuffer(handle)));
        writers.back()->GetOrAllocateBlocks();
    }
    // Writing starts once every BLOB of the record has its blocks. If getting them fails for a
    // later BLOB, the earlier ones are still unchanged in the file, and the destructors free the
    // new blocks.
    for (const auto& writer : writers) writer->Write();
    FBlobsToWrite.clear();
    return !writers.empty();
}

// Empties the BLOBs of a record that is being deleted. Their blocks stay with the record's slot,
// and the next record in this slot uses them again.
void TKarteiCursor::DeleteAllBlobs(std::uint8_t* record) {
    struct TEmptied {
        const TKarteiFieldDefinition& Field;
        TKarteiHeld<TKarteiBlock> FirstBlock;
    };
    std::vector<TEmptied> emptied;
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        const TBlobSlot slot = LoadSlot(field, record);
        const TKarteiBlobBuffer* const blob = FBlobBuffers.FindObject(slot.Handle());
        // The slot of an open BLOB holds a handle, so its block number comes from the buffer.
        const int number = blob ? blob->BlockNumber : int(slot.Reference);
        // All first blocks are fetched before any is changed, so that a failed read doesn't leave
        // the record half emptied.
        emptied.push_back({field, IsBlockNumber(*this, number) ? GetTableBlock(number) : nullptr});
    });
    for (const auto& [field, block] : emptied) {
        TBlobSlot slot;
        if (block) {
            slot.Reference = block->Number();
            // The new signature makes readers that still have the old record notice that its BLOB
            // is gone.
            slot.Signature = Data().GetNextBlobSignature();
            block->SetSignature(slot.Signature);
            block->SetTotalLength(0);
        }
        StoreSlot(field, record, slot);
    }
}

void TKarteiCursor::DropUnfinishedBlobs(std::uint8_t* record) {
    ForEachBlobField(*this, [&](const TKarteiFieldDefinition& field) {
        const TBlobSlot slot = LoadSlot(field, record);
        if (IsBlockNumber(*this, slot.Reference) &&
            GetTableBlock(slot.Reference)->Signature() == slot.Signature) {
            // The signature is in use, so the counter must not fall behind it, or the number could
            // be given out twice. A last signature of 40 becomes 43 for a BLOB with 43, and stays
            // 40 for one with 38.
            Data().SetLastBlobSignature(
                std::max<int>(Data().GetLastBlobSignature(), slot.Signature));
        } else {
            // Record and block don't belong together, so the field becomes empty rather than
            // showing content of another state.
            StoreSlot(field, record, {});
        }
    });
}

} // namespace kartei
