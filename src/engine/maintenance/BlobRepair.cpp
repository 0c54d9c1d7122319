#include "engine/maintenance/BlobRepair.h"

#include <algorithm>
#include <utility>

namespace kartei {

TKarteiBlobRepair::TKarteiBlobRepair(TKarteiCursor& cursor, const TKarteiRepairOptions& options,
                                     THeaderFindings& findings)
    : FCursor(cursor), FOptions(options), FFindings(findings) {
    // The BLOB file may be closed while a damaged header is verified. Then check no fields.
    for (int i = 1; i <= cursor.PhysicalFieldCount() && cursor.Blob().IsOpen(); i++)
        if (cursor.GetPhysicalFieldDefinitionByPos(i).DataType == dtBlob) FFields.push_back(i);
}

void TKarteiBlobRepair::CheckRecord(int recordNumber, std::uint8_t* record) {
    if (FFields.empty()) return;
    FPlace = RecordLogText(recordNumber, TKarteiCursor::RecordHeader(record).ID);
    for (const int fieldPos : FFields) CheckAndRepairField(fieldPos, record);
}

void TKarteiBlobRepair::CheckAndRepairField(int fieldPos, std::uint8_t* record) {
    std::int32_t firstBlock = 0;
    const bool hasValue = FCursor.GetPhysicalField(fieldPos, record, &firstBlock);
    if (firstBlock == 0 && !hasValue) return;
    if (IsBlockNumber(firstBlock))
        VerifyBlobChain(firstBlock, FCursor.GetBlobSignature(fieldPos, record, fnStored));
    else if (ReportAndMayRepair("Invalid BLOB offset into BLOB file"))
        firstBlock = 0;
    if (FOptions.VerifyOnly) return;
    FCursor.PutPhysicalField(fieldPos, record, &firstBlock);
    // Make the field Null if the BLOB is empty, but keep its blocks.
    if (firstBlock == 0 || FCursor.GetTableBlock(firstBlock)->TotalLength() == 0)
        FCursor.PutPhysicalField(fieldPos, record, nullptr);
}

// New BLOBs overwrite the free blocks, so none of them may belong to a BLOB.
void TKarteiBlobRepair::CheckAndRepairFreeBlocks() {
    TKarteiBlobFile& file = FCursor.Blob();
    int number = file.GetNextFreeBlockNumber();
    if (FFields.empty() || number == file.IOBlocksUsed() + 1) return; // no free blocks
    while (IsBlockNumber(number) && !FBlockOffsetBitmap.BitSet(number)) {
        FBlockOffsetBitmap.SetBit(number);
        number = FCursor.GetTableBlock(number)->NextNumber();
    }
    if (number != 0 && FFindings.ReportAndMayRepair("Invalid free BLOB block pointer in header"))
        file.SetNextFreeBlockNumber(0);
}

// The length of a BLOB according to its blocks.
struct TKarteiBlobRepair::TContent {
    std::int64_t Total = 0; // as stated in the first block
    std::int64_t Count = 0; // bytes in the blocks read so far

    // The first block that isn't full although, by the BLOB's stored total length, more data should
    // follow. If the stored total length is wrong, the BLOB ends with this block.
    int LastBlock = 0;
    int LastLength = 0;
    std::int64_t CountToLast = 0;
};

// Checks all blocks of a BLOB, also the unused ones behind its content.
void TKarteiBlobRepair::VerifyBlobChain(std::int32_t& firstBlock, int signature) {
    const bool mends = !FOptions.VerifyOnly;
    const TKarteiHeld<TKarteiBlock> first = FCursor.GetTableBlock(firstBlock);
    const bool isOther = first->Signature() != signature && !FOptions.FixBlobSignatures;
    if (isOther || FBlockOffsetBitmap.BitSet(firstBlock)) {
        if (ReportAndMayRepair("Invalid BLOB offset in BLOB file")) firstBlock = 0;
        return;
    }
    FBlockOffsetBitmap.SetBit(firstBlock);
    if (mends) first->SetSignature(signature);
    if (mends) first->SetPrevNumber(0);

    TContent content;
    content.Total = first->TotalLength() < 0 ? INT64_MAX : first->TotalLength();
    TKarteiHeld<TKarteiBlock> block = FCursor.GetTableBlock(firstBlock);
    for (;;) {
        if (content.Count < content.Total) CheckAndRepairLength(*block, content);
        const std::string problem = LinkProblem(*block);
        if (!problem.empty() && ReportAndMayRepair(problem)) block->SetNextNumber(0);
        if (!problem.empty() || block->NextNumber() == 0) break;

        TKarteiHeld<TKarteiBlock> next = FCursor.GetTableBlock(block->NextNumber());
        FBlockOffsetBitmap.SetBit(next->Number());
        if (mends) next->SetPrevNumber(block->Number());
        block = std::move(next);
    }
    CheckAndRepairTotal(*first, content);
}

static void SetLength(TKarteiBlock& block, int length) {
    block.PutBlockData(length, 0, block.Buffer());
}

void TKarteiBlobRepair::CheckAndRepairLength(TKarteiBlock& block, TContent& content) {
    const int length = static_cast<int>(
        std::min<std::int64_t>(FCursor.BlobBlockBufferSize(), content.Total - content.Count));
    const int stored = block.Length();
    if (stored != length && ReportAndMayRepair("Invalid block size in BLOB file")) {
        if (stored < length && content.LastBlock == 0) {
            content.LastBlock = block.Number();
            content.LastLength = stored;
            content.CountToLast = content.Count + stored;
        }
        SetLength(block, length);
    }
    content.Count += length;
}

void TKarteiBlobRepair::CheckAndRepairTotal(TKarteiBlock& firstBlock, const TContent& content) {
    if (content.Count == firstBlock.TotalLength() ||
        !ReportAndMayRepair("BLOB size mismatch in BLOB file"))
        return;
    std::int64_t total = content.Count;
    if (content.LastBlock != 0) {
        SetLength(*FCursor.GetTableBlock(content.LastBlock), content.LastLength);
        total = content.CountToLast;
    }
    firstBlock.SetTotalLength(static_cast<int>(std::min<std::int64_t>(total, INT32_MAX)));
}

// Returns an empty text if the next block belongs to this BLOB, or if there is none.
std::string TKarteiBlobRepair::LinkProblem(const TKarteiBlock& block) {
    const int next = block.NextNumber();
    if (next == 0) return "";
    if (IsBlockNumber(next) && FBlockOffsetBitmap.BitSet(next))
        return "Recursive intra-block pointer in BLOB file";
    if (IsBlockNumber(next) && MayFollow(*FCursor.GetTableBlock(next), block.Number())) return "";
    return "Invalid intra-block pointer in BLOB file";
}

// A damaged pointer can lead to a block of another BLOB.
bool TKarteiBlobRepair::MayFollow(const TKarteiBlock& block, int previous) {
    const int stored = block.PrevNumber();
    if (stored == previous) return true;
    if (stored == 0) return block.Signature() == 0; // otherwise it is the first block of a BLOB
    return !IsBlockNumber(stored) || FCursor.GetTableBlock(stored)->NextNumber() != block.Number();
}

} // namespace kartei
