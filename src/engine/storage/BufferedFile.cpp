#include "engine/storage/BufferedFile.h"

#include "engine/storage/WriteBatch.h"
#include "engine/support/EngineSettings.h"
#include "engine/support/ScopeGuard.h"

#include <algorithm>

namespace kartei {

static const int MaxRunBytes = 256 << 10; // longer runs of changed blocks are written in parts
static const std::size_t KeptTransferBytes = 1 << 20;
static const int MaxInPieces = TKarteiFilePieces::PieceSize / 4;
static const int FewBuffers = 256; // cache limit for small blocks if the whole file is in memory

TKarteiBufferedFile::TKarteiBufferedFile(TKarteiFileRegistry& registry, TKarteiTableContext& table)
    : TKarteiEngineFile(registry), FTable(table) {}

TKarteiBufferedFile::~TKarteiBufferedFile() = default;

std::string TKarteiBufferedFile::ProperFileName() const {
    return FTable.ProperTableName();
}

void TKarteiBufferedFile::CloseFile() {
    FreeBuffers();
    TKarteiEngineFile::CloseFile();
}

void TKarteiBufferedFile::Raise(TKarteiErrorCode code) const {
    RaiseError(
        code, {.TableName = FTable.ProperTableName(), .DatabaseName = FTable.ProperDatabaseName()});
}

void TKarteiBufferedFile::InitializeBuffers() {
    FIsEndTrusted = true;
    FCacheHits = FCacheMisses = FReads = FWrites = 0;
    FMaxBuffers = GetMaxBuffers();
    FReadAheadBuffers = GetMaxReadAheadBuffers();
    if (ReadsPieces()) FPieces.SetMaxBytes(FMaxBuffers * BufferSize());
}

int TKarteiBufferedFile::BuffersWithin(int maxBytes, int maxBufferCount) const {
    const int count = BufferSize() > 0 ? maxBytes / BufferSize() : maxBufferCount;
    return std::clamp(count, 1, std::max(1, maxBufferCount));
}

// Fetching blocks

TKarteiBuffer* TKarteiBufferedFile::GetBuffer(TKarteiBlockReader* reader,
                                              std::uint8_t definitionPos, int bufferNum,
                                              bool readAhead, TKarteiDirection direction) {
    if (TKarteiBuffer* const cached = FindCached(bufferNum)) return Hold(cached);
    if (bufferNum <= 0 || IOBlockSize() <= 0) RaiseCorruptError();
    if (bufferNum == IOBlocksUsed() + 1) return Hold(AppendBlock(definitionPos, bufferNum));

    const bool isAtHand = AreBytesCached(BlockPosition(bufferNum), IOBlockSize());
    if (reader && !isAtHand) {
        if (!FTable.StrictChangeDetection() && reader->ReadLockTableForChanges()) return nullptr;
        FTable.HandleCacheMiss();
    }
    const int count = isAtHand ? 1 : CountToRead(reader, bufferNum, readAhead, direction);
    const int first = direction == dirBackward ? bufferNum - count + 1 : bufferNum;
    return Hold(ReadBlocks(definitionPos, first, count, bufferNum));
}

TKarteiBuffer* TKarteiBufferedFile::FindCached(int bufferNum) {
    TKarteiBuffer* const cached = FCache.Find(bufferNum);
    if (!cached) return nullptr;
    FCache.MoveToFront(*cached);
    FCacheHits++;
    return cached;
}

bool TKarteiBufferedFile::CopyBlockIfCached(int bufferNum, std::uint8_t* bytes) {
    const int size = IOBlockSize();
    const std::int64_t position = BlockPosition(bufferNum);
    // A damaged index may contain invalid numbers. Number 0 would return the header.
    const bool isBlock = size > 0 && bufferNum > 0 && bufferNum <= IOBlocksUsed();
    return isBlock && ((InMemory && Exclusive) || AreBytesCached(position, size)) &&
           ReadThroughCache(position, bytes, size) == size;
}

void TKarteiBufferedFile::PutBuffer(TKarteiBuffer* buffer) {
    if (!buffer || buffer->FUseCount == 0) return;
    buffer->FUseCount--;
    if (buffer->FIsDropped) {
        if (buffer->FUseCount == 0)
            std::erase_if(FDropped, [=](const auto& dropped) { return dropped.get() == buffer; });
        return;
    }
    if (buffer->FUseCount == 0) FHeld--;
    if (buffer->FIsDirty && !buffer->FWriteFlag) {
        FWriteBuffers.push_back(buffer);
        buffer->FWriteFlag = true;
    }
    if (buffer->IsFree()) FCache.NoteFreeBuffer(*buffer);
}

TKarteiBuffer* TKarteiBufferedFile::Hold(TKarteiBuffer* buffer) {
    if (buffer->FUseCount++ == 0) FHeld++;
    return buffer;
}

int TKarteiBufferedFile::GetReadAheadCount(TKarteiBlockReader& reader,
                                           TKarteiDirection direction) const {
    return 1;
}

int TKarteiBufferedFile::CountToRead(TKarteiBlockReader* reader, int bufferNum, bool readAhead,
                                     TKarteiDirection direction) const {
    if (!reader || !readAhead || direction == dirNone) return 1;
    int count = std::min(GetReadAheadCount(*reader, direction), FReadAheadBuffers);
    if (direction == dirBackward) return std::clamp(count, 1, bufferNum);

    count = std::min(count, IOBlocksUsed() - bufferNum + 1);
    // If a block below bufferNum is cached, read only up to the next cached block.
    for (int next = 1; next < count; next++) {
        if (!FCache.Find(bufferNum + next)) continue;
        if (FCache.HasBelow(bufferNum)) count = next;
        break;
    }
    return std::max(count, 1);
}

bool TKarteiBufferedFile::SkipsPrefetch(int maxBytes) const {
    const std::int64_t size = FileSize() - HeaderSize();
    return !FImage.IsEmpty() || size == 0 || size > maxBytes;
}

void TKarteiBufferedFile::PrefetchAll(int maxBytes) {
    if (SkipsPrefetch(maxBytes)) return;
    const std::int64_t size = FileSize() - HeaderSize();
    std::vector<std::uint8_t> bytes(size);
    bytes.resize(ReadAt(HeaderSize(), bytes.data(), static_cast<int>(size)));
    FImage = {HeaderSize(), std::move(bytes)};
    if (!ReadsPieces()) return;
    // The whole file is in memory now, so FPieces and most buffers aren't needed.
    FPieces.SetMaxBytes(GetMaxBuffers() * BufferSize());
    while (FCache.Count() > FewBuffers) {
        TKarteiBuffer* const free = FCache.FindFreeBuffer();
        if (!free) break;
        FCache.Remove(*free);
    }
}

bool TKarteiBufferedFile::AreBytesCached(std::int64_t position, int count) const {
    return FImage.Has(position, count) ||
           (ReadsPieces() && count <= MaxInPieces && FPieces.Has(position, count));
}

void TKarteiBufferedFile::DiscardReadCache() {
    FPieces.Forget();
    FImage = {};
}

int TKarteiBufferedFile::ReadThroughCache(std::int64_t position, std::uint8_t* buffer, int count) {
    if (FImage.Has(position, count)) {
        FImage.Read(position, buffer, count);
        return count;
    }
    if (!ReadsPieces() || count > MaxInPieces) return ReadAt(position, buffer, count);
    return FPieces.Read(position, buffer, count, [this](std::int64_t at, void* piece, int size) {
        return ReadAt(at, piece, size);
    });
}

// Reads `count` blocks from `first` on into the cache, or fewer at the end of the file. Returns the
// block `wanted`, which must be one of them.
TKarteiBuffer* TKarteiBufferedFile::ReadBlocks(std::uint8_t definitionPos, int first, int count,
                                               int wanted) {
    FCacheMisses++;
    // FlushIfNoRoomFor() may write changed blocks to the file. So read the file afterwards.
    FlushIfNoRoomFor(count);

    const int blockSize = IOBlockSize();
    std::uint8_t* blocks = TransferBuffer(std::size_t(count) * blockSize);
    const int bytes = ReadThroughCache(BlockPosition(first), blocks, count * blockSize);
    FReads++;
    FTotalReads += bytes;
    // If the file ends before the wanted block, the block is lost.
    const int end = first + bytes / blockSize;
    if (wanted >= end) {
        if ((Exclusive || FTable.InTransaction()) && FTable.WrittenTo()) RaiseCorruptError();
        Raise(KARTEI_READERR);
    }

    // The wanted block comes last, so that no other block displaces it.
    const int step = wanted == first ? -1 : 1;
    for (int number = step > 0 ? first : end - 1;; number += step) {
        std::uint8_t* block = blocks + std::size_t(number - first) * blockSize;
        if (TKarteiBuffer* cached = FCache.Find(number)) {
            if (cached->IsFree()) cached->Read(block);
            continue;
        }
        std::unique_ptr<TKarteiBuffer> buffer = AcquireBuffer(definitionPos, number);
        buffer->Read(block);
        TKarteiBuffer* added = FCache.Add(std::move(buffer));
        if (number == wanted) return added;
    }
}

TKarteiBuffer* TKarteiBufferedFile::AppendBlock(std::uint8_t definitionPos, int bufferNum) {
    if (!FIsEndTrusted && GetSize() != FileSize()) RaiseCorruptError();
    FIsEndTrusted = true;
    CheckGrowth();
    FlushIfNoRoomFor(1);
    TKarteiBuffer* added = FCache.Add(AcquireBuffer(definitionPos, bufferNum));
    added->FIsDirty = true;
    FCacheHits++;
    AddBlock();
    return added;
}

// Reuses the free buffer that was used longest ago, or creates a new one while the cache may grow.
std::unique_ptr<TKarteiBuffer> TKarteiBufferedFile::AcquireBuffer(std::uint8_t definitionPos,
                                                                  int bufferNum) {
    std::unique_ptr<TKarteiBuffer> buffer;
    const bool isInImage = ReadsPieces() && FImage.Has(BlockPosition(bufferNum), IOBlockSize());
    if (isInImage && FCache.Count() >= FewBuffers) {
        if (TKarteiBuffer* free = FCache.FindFreeBuffer()) buffer = FCache.Remove(*free);
    } else if (FCache.Count() >= FMaxBuffers) {
        const int kept = static_cast<int>(FWriteBuffers.size()) + FReadAheadBuffers;
        const bool mayReuse = MayWriteEarly() || (!BufferAll && kept < FCache.Count());
        TKarteiBuffer* free = mayReuse ? FCache.FindFreeBuffer() : nullptr;
        if (free)
            buffer = FCache.Remove(*free);
        else
            FMaxBuffers += BufferExpand();
    }
    if (!buffer) buffer = CreateBuffer();
    buffer->Initialize(definitionPos);
    buffer->FNumber = bufferNum;
    return buffer;
}

// Changes in a transaction must wait for its end, and those to a shared table until just before it
// is unlocked.
bool TKarteiBufferedFile::MayWriteEarly() const {
    return Exclusive && !BufferAll && !FTable.InTransaction();
}

void TKarteiBufferedFile::FlushIfNoRoomFor(int count) {
    const int busy = FHeld + static_cast<int>(FWriteBuffers.size());
    if (MayWriteEarly() && FMaxBuffers - busy < count) FlushBuffers();
}

// Writing

bool TKarteiBufferedFile::FlushBuffers() {
    auto end = FWriteBuffers.end();
    const auto isHeld = [](const TKarteiBuffer* buffer) { return buffer->FUseCount > 0; };
    if (Exclusive) {
        end = std::partition(FWriteBuffers.begin(), end, std::not_fn(isHeld));
        std::sort(FWriteBuffers.begin(), end, [](const TKarteiBuffer* a, const TKarteiBuffer* b) {
            return a->FNumber < b->FNumber;
        });
    } else if (std::any_of(FWriteBuffers.begin(), end, isHeld)) {
        RaiseCorruptError();
    }

    const std::size_t count = end - FWriteBuffers.begin();
    WriteFirstChangedBlocks(count);
    return count > 0;
}

void TKarteiBufferedFile::CollectChanges(TKarteiWriteBatch& batch) {
    FBatch = &batch;
    const TKarteiScopeGuard writeDirectly([&] { FBatch = nullptr; });
    WriteHeader(true);
    WriteDefinitions();
    FlushBuffers();
}

void TKarteiBufferedFile::MarkAsUnwritten(TChanges changes) {
    FHeaderIsDirty = changes.Header;
    FDefinitionsAreDirty = changes.Definitions;
    FWriteBuffers = std::move(changes.Blocks);
    for (TKarteiBuffer* buffer : FWriteBuffers) buffer->FIsDirty = buffer->FWriteFlag = true;
    DiscardReadCache();
}

void TKarteiBufferedFile::WriteFirstChangedBlocks(std::size_t count) {
    std::size_t written = 0;
    const auto forgetWritten = [&] {
        FWriteBuffers.erase(FWriteBuffers.begin(), FWriteBuffers.begin() + written);
        if (FTransferSize > KeptTransferBytes) {
            FTransfer.reset();
            FTransferSize = 0;
        }
    };
    try {
        while (written < count) {
            const std::size_t run = CountBlocksToWriteTogether(written, count);
            WriteRun(written, run);
            written += run;
        }
    } catch (...) {
        forgetWritten();
        throw;
    }
    forgetWritten();
}

std::size_t TKarteiBufferedFile::CountBlocksToWriteTogether(std::size_t first,
                                                            std::size_t end) const {
    const int maxCount = std::max(1, MaxRunBytes / IOBlockSize());
    std::size_t next = first + 1;
    while (next < end && FWriteBuffers[next]->FNumber - FWriteBuffers[first]->FNumber < maxCount &&
           CanWriteTogether(FWriteBuffers[next - 1]->FNumber, FWriteBuffers[next]->FNumber))
        next++;
    return next - first;
}

// Blocks with a gap between them are written together if the gap's bytes are in memory. This saves
// a second write.
bool TKarteiBufferedFile::CanWriteTogether(int number, int next) const {
    const std::int64_t gap = std::int64_t(next - number - 1) * IOBlockSize();
    return gap == 0 || (gap > 0 && gap <= MaxInPieces && Exclusive && ReadsPieces() &&
                        FPieces.Has(BlockPosition(number + 1), static_cast<int>(gap)));
}

void TKarteiBufferedFile::WriteRun(std::size_t first, std::size_t count) {
    const int blockSize = IOBlockSize();
    const int begin = FWriteBuffers[first]->FNumber;
    const int size = (FWriteBuffers[first + count - 1]->FNumber - begin + 1) * blockSize;
    std::uint8_t* const blocks = TransferBuffer(size);
    int done = 0;
    for (std::size_t i = first; i < first + count; i++) {
        const int place = (FWriteBuffers[i]->FNumber - begin) * blockSize;
        if (done < place)
            ReadThroughCache(BlockPosition(begin) + done, blocks + done, place - done);
        FWriteBuffers[i]->Write(blocks + place);
        done = place + blockSize;
    }
    try {
        WriteAt(BlockPosition(begin), blocks, size);
    } catch (...) {
        DiscardReadCache();
        throw;
    }
    FPieces.Written(BlockPosition(begin), blocks, size);
    FImage.Written(BlockPosition(begin), blocks, size);
    FTable.SetWrittenTo(true);
    FWrites++;
    for (std::size_t i = first; i < first + count; i++) {
        TKarteiBuffer& buffer = *FWriteBuffers[i];
        buffer.FIsDirty = buffer.FWriteFlag = false;
        FCache.NoteFreeBuffer(buffer);
    }
}

void TKarteiBufferedFile::FreeBuffers() {
    FWriteBuffers.clear();
    DiscardReadCache();
    while (TKarteiBuffer* newest = FCache.Newest()) {
        std::unique_ptr<TKarteiBuffer> buffer = FCache.Remove(*newest);
        if (buffer->FUseCount == 0) continue;
        buffer->FIsDropped = true;
        FDropped.push_back(std::move(buffer));
    }
    FHeld = 0;
}

void TKarteiBufferedFile::AdjustBuffers() {
    const int limit = GetMaxBuffers();
    while (FCache.Count() > limit) {
        TKarteiBuffer* free = FCache.FindFreeBuffer();
        if (!free && Exclusive && !FTable.InTransaction() && FlushBuffers())
            free = FCache.FindFreeBuffer();
        if (!free) break;
        FCache.Remove(*free);
    }
    FMaxBuffers = std::max(FCache.Count(), limit);
}

std::int64_t TKarteiBufferedFile::BlockPosition(int bufferNum) const {
    return HeaderSize() + std::int64_t(bufferNum - 1) * IOBlockSize();
}

std::uint8_t* TKarteiBufferedFile::TransferBuffer(std::size_t size) {
    if (size > FTransferSize) {
        FTransfer = std::make_unique_for_overwrite<std::uint8_t[]>(size);
        FTransferSize = size;
    }
    return FTransfer.get();
}

int TKarteiBufferedFile::ReadAt(std::int64_t position, void* buffer, int count) {
    Seek(position);
    return Read(buffer, count, true);
}

void TKarteiBufferedFile::WriteAt(std::int64_t position, const void* buffer, int count) {
    if (FBatch) return FBatch->Add(*this, position, buffer, count);
    FTable.PrepareUnjournaledWrite();
    Seek(position);
    Write(buffer, count);
}

// Headers

void TKarteiBufferedFile::ReadHeaderBytes(void* header, bool encipheredInFile) {
    const auto section = LockFile();
    std::uint8_t bytes[FileHeaderSize];
    if (ReadAt(0, bytes, FileHeaderSize) != FileHeaderSize) Raise(KARTEI_READERR);
    if (encipheredInFile) FTable.Decrypt(bytes, FileHeaderSize);
    std::memcpy(header, bytes, FileHeaderSize);
    FHeaderIsDirty = false;
}

void TKarteiBufferedFile::WriteHeaderBytes(const void* header, bool encipheredInFile) {
    const auto section = LockFile();
    std::uint8_t bytes[FileHeaderSize];
    std::memcpy(bytes, header, FileHeaderSize);
    if (encipheredInFile) FTable.Encrypt(bytes, FileHeaderSize);
    WriteAt(0, bytes, FileHeaderSize);
    FTable.SetWrittenTo(true);
    FHeaderIsDirty = false;
}

void TKarteiBufferedFile::CheckVersion(int versionNum, const TMD5Digest& fileSignature,
                                       const TMD5Digest& ownSignature) const {
    if (versionNum < CurrentVersion) Raise(KARTEI_OLDVERSION);
    TMD5Digest defaultSignature;
    MD5String(TKarteiEngineSettings().Signature, defaultSignature);
    const bool known = fileSignature == ownSignature || fileSignature == defaultSignature;
    if (versionNum != CurrentVersion || !known) Raise(KARTEI_BADSIGNATURE);
}

void TKarteiBufferedFile::TruncateBehindLastBlock() {
    if (GetSize() > FileSize()) TruncateTo(FileSize());
}

void TKarteiBufferedFile::TruncateTo(std::int64_t size) {
    FTable.PrepareUnjournaledWrite();
    DiscardReadCache();
    Seek(size);
    Truncate();
    if (FTable.ForceBufferFlush()) Flush();
    FTable.SetWrittenTo(true);
}

bool TKarteiBufferedFile::CheckForChanges() {
    const std::int32_t before = LastUpdateStamp();
    ReadHeader();
    return LastUpdateStamp() != before;
}

} // namespace kartei
