#include "engine/storage/BlobFile.h"

#include "engine/storage/DataFile.h"
#include "engine/storage/EngineFiles.h"
#include "engine/storage/HeaderFindings.h"

#include <algorithm>

namespace kartei {

TKarteiBlobFile::TKarteiBlobFile(TKarteiEngineFiles& engine, TKarteiTableContext& table,
                                 const TKarteiDataFile& dataFile)
    : TKarteiBufferedFile(engine.Files, table), FEngine(engine), FDataFile(dataFile) {}

void TKarteiBlobFile::OpenFile() {
    TKarteiBufferedFile::OpenFile();
    FHeader = {};
    ReadHeader();
    CheckVersion(FHeader.VersionNum, FHeader.FileSignature, FEngine.SignatureDigest());
    InitializeBuffers();
}

void TKarteiBlobFile::CreateFile() {
    TKarteiBufferedFile::CreateFile();
    FHeader = {};
    FHeader.VersionNum = CurrentVersion;
    FHeader.FileSignature = FEngine.SignatureDigest();
    FHeader.NextEndingBlock = 1;
    FHeaderIsDirty = true;
}

void TKarteiBlobFile::RaiseCorruptError() const {
    Raise(KARTEI_MEMOCORRUPT);
}

// Blocks

TKarteiBlock* TKarteiBlobFile::GetBlock(TKarteiBlockReader* reader, int blockNum, bool readAhead,
                                        TKarteiDirection direction) {
    return static_cast<TKarteiBlock*>(GetBuffer(reader, 0, blockNum, readAhead, direction));
}

int TKarteiBlobFile::StoredLength(const TKarteiBlock& firstBlock) const {
    const int length = firstBlock.TotalLength();
    if (length < 0 || length > std::int64_t(IOBlocksUsed()) * BufferSize()) RaiseCorruptError();
    return length;
}

std::unique_ptr<TKarteiBuffer> TKarteiBlobFile::CreateBuffer() {
    return std::make_unique<TKarteiBlock>(*this);
}

bool TKarteiBlobFile::Enciphered() const {
    return FDataFile.Encrypted();
}

// Returns 0 if the header's block size is unusable. Then no block can be fetched.
int TKarteiBlobFile::IOBlockSize() const {
    const int size = FDataFile.BlobBlockSize();
    return IsUsableBlobBlockSize(size) ? size : 0;
}

int TKarteiBlobFile::BufferSize() const {
    return std::max(IOBlockSize() - BlockHeaderSize, 0);
}

void TKarteiBlobFile::CheckGrowth() const {
    if (FileSize() > FEngine.MaximumFileSize()) Raise(KARTEI_TABLEFULL);
}

void TKarteiBlobFile::AddBlock() {
    FHeader.NextEndingBlock.Add(1);
    FHeaderIsDirty = true;
}

int TKarteiBlobFile::GetMaxBuffers() const {
    return BuffersWithin(FEngine.MaxBlobBufferSize, FEngine.MaxBlobBufferCount);
}

int TKarteiBlobFile::GetReadAheadCount(TKarteiBlockReader& reader,
                                       TKarteiDirection direction) const {
    return std::min(reader.ReadAheadBlocks(), ReadAheadBuffers());
}

// Header

void TKarteiBlobFile::ReadHeader() {
    ReadHeaderBytes(&FHeader, Enciphered());
    FHeader.IsDirty = false;
}

bool TKarteiBlobFile::WriteHeader(bool forceHeader) {
    if (!forceHeader && !FHeaderIsDirty) return false;
    FHeader.UpdateStamp.Add(1);
    WriteHeaderBytes(&FHeader, Enciphered());
    return true;
}

void TKarteiBlobFile::UpdateHeaderStamp() {
    FHeader.UpdateStamp.Add(1);
    FHeaderIsDirty = true;
    Table().SetWrittenTo(true);
}

void TKarteiBlobFile::ClearHeader() {
    FHeader.VersionNum = CurrentVersion;
    FHeader.UpdateStamp = 0;
    FHeader.NextEndingBlock = 1;
    FHeader.NextFreeBlock = 0;
    FHeaderIsDirty = true;
}

int TKarteiBlobFile::GetNextFreeBlockNumber() const {
    return FHeader.NextFreeBlock != 0 ? FHeader.NextFreeBlock : FHeader.NextEndingBlock;
}

void TKarteiBlobFile::SetNextFreeBlockNumber(int value) {
    if (FHeader.NextFreeBlock == value) return;
    FHeader.NextFreeBlock = value;
    FHeaderIsDirty = true;
}

bool TKarteiBlobFile::FreeBlockIsValid() const {
    return FHeader.NextFreeBlock >= 0 && FHeader.NextFreeBlock <= std::max(IOBlocksUsed(), 0);
}

void TKarteiBlobFile::CheckHeader() {
    if (!FreeBlockIsValid()) Raise(KARTEI_HEADERCORRUPT);
}

bool TKarteiBlobFile::RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) {
    THeaderFindings findings(log, verifyOnly);
    if (IOBlockSize() > 0)
        CheckAndRepairBlockCount(findings); // a bad size is reported with the data file
    if (!FreeBlockIsValid() &&
        findings.ReportAndMayRepair("Invalid free BLOB block pointer in header"))
        FHeader.NextFreeBlock = 0;
    if (!verifyOnly) {
        FHeader.VersionNum = CurrentVersion;
        FHeaderIsDirty = true;
    }
    return !findings.HasProblems();
}

void TKarteiBlobFile::CheckAndRepairBlockCount(THeaderFindings& findings) {
    const std::int64_t bytes = std::max<std::int64_t>(GetSize() - HeaderSize(), 0);
    const std::int64_t blocks = bytes / IOBlockSize();
    if (bytes % IOBlockSize() != 0 &&
        findings.ReportAndMayRepair("BLOB blocks not aligned on even block size boundaries"))
        TruncateTo(HeaderSize() + blocks * IOBlockSize());
    if (FHeader.NextEndingBlock != blocks + 1 &&
        findings.ReportAndMayRepair("Physical BLOB block count not correct"))
        FHeader.NextEndingBlock = static_cast<std::int32_t>(blocks + 1);
}

} // namespace kartei
