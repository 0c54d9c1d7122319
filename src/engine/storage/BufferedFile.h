// The base class of a table's data, index and BLOB file. These files have a header and numbered
// blocks. The blocks used last stay in memory.
//
// Changed blocks stay in the cache until the table writes them through the journal. A full cache
// grows. But if the table is open exclusively and no transaction is active, a full cache writes its
// changed blocks without the journal.
#pragma once

#include "engine/files/EngineFile.h"
#include "engine/storage/BufferCache.h"
#include "engine/storage/FileImage.h"
#include "engine/storage/FilePieces.h"
#include "engine/storage/TableContext.h"
#include "engine/storage/TableFormats.h"
#include "engine/support/errors/EngineError.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace kartei {

class TKarteiWriteBatch;

class TKarteiBufferedFile : public TKarteiEngineFile {
public:
    TKarteiBufferedFile(TKarteiFileRegistry& registry, TKarteiTableContext& table);
    ~TKarteiBufferedFile() override;

    std::string ProperFileName() const override; // the table's name
    void CloseFile() override;                   // changed blocks that were not flushed are lost

    // Returns a block and holds it until PutBuffer(). If another user has changed the table,
    // returns nullptr, and the caller must repeat its search. If bufferNum is the last block's
    // number + 1, appends an empty block. In an index file, definitionPos is the index that the
    // block belongs to.
    TKarteiBuffer* GetBuffer(TKarteiBlockReader* reader, std::uint8_t definitionPos, int bufferNum,
                             bool readAhead = false, TKarteiDirection direction = dirNone);
    void PutBuffer(TKarteiBuffer* buffer); // nullptr does nothing

    // Reads all blocks at once, unless they have more than maxBytes bytes. The table must be
    // locked.
    void PrefetchAll(int maxBytes);
    bool SkipsPrefetch(int maxBytes) const; // also true if the file is empty or too large

    // Returns false if there were no changed blocks. After a failure, the next flush writes the
    // missing ones.
    bool FlushBuffers();
    // Discards all blocks and their changes. Blocks in use are deleted when they are put back.
    void FreeBuffers();
    // Shrinks a cache that has grown beyond its limit.
    void AdjustBuffers();

    struct TChanges {
        bool Header = false;
        bool Definitions = false;
        std::vector<TKarteiBuffer*> Blocks;
    };
    bool HasUnwrittenChanges() const {
        return FHeaderIsDirty || FDefinitionsAreDirty || !FWriteBuffers.empty();
    }
    TChanges Changes() const { return {FHeaderIsDirty, FDefinitionsAreDirty, FWriteBuffers}; }
    std::int64_t ChangedBytes() const { return std::ssize(FWriteBuffers) * IOBlockSize(); }
    void SetHeaderIsDirty() { FHeaderIsDirty = true; }
    // Adds the header with a new stamp, the definitions and the changed blocks to `batch`, and
    // marks them as written. If writing the batch fails, call MarkAsUnwritten() before fetching a
    // block.
    void CollectChanges(TKarteiWriteBatch& batch);
    void MarkAsUnwritten(TChanges changes);

    virtual int IOBlockSize() const = 0; // bytes of a block in the file
    virtual int BufferSize() const = 0;  // bytes of its content in memory
    virtual std::int64_t HeaderSize() const = 0;
    virtual int IOBlocksUsed() const = 0; // the highest block number
    virtual std::int32_t LastUpdateStamp() const = 0;
    // Includes blocks that were appended but aren't in the file yet.
    std::int64_t FileSize() const {
        return HeaderSize() + std::int64_t(IOBlocksUsed()) * IOBlockSize();
    }

    virtual void ReadHeader() = 0;
    virtual bool WriteHeader(bool forceHeader) = 0; // false if there was nothing to write
    virtual void UpdateHeaderStamp() = 0;
    // Sets the number of blocks to 0. Call TruncateBehindLastBlock() afterwards.
    virtual void ClearHeader() = 0;
    virtual void CheckHeader() = 0;
    // Returns whether the header had no errors. Corrects them in memory, unless verifyOnly is true.
    virtual bool RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) = 0;
    bool CheckForChanges(); // rereads the header; true if another user has written it
    // Makes the next append throw if the file's size doesn't match the header's block count.
    void CheckEndBeforeAppend() { FIsEndTrusted = false; }
    void TruncateBehindLastBlock();

    [[noreturn]] virtual void RaiseCorruptError() const = 0;

    // Call this after opening the file, or after writing the header and definitions of a new one.
    void InitializeBuffers();

    int CacheHits() const { return FCacheHits; }
    int CacheMisses() const { return FCacheMisses; }
    int Reads() const { return FReads; }
    std::int64_t TotalReads() const { return FTotalReads; } // bytes
    int Writes() const { return FWrites; }
    int ReadAheadBuffers() const { return FReadAheadBuffers; }

    bool BufferAll = false; // never reuses buffers; for temporary indexes of query results

    TKarteiTableContext& Table() const { return FTable; }

protected:
    virtual std::unique_ptr<TKarteiBuffer> CreateBuffer() = 0;
    virtual void CheckGrowth() const = 0; // throws KARTEI_TABLEFULL if no block may be added
    virtual void AddBlock() = 0;
    virtual int GetMaxBuffers() const = 0;
    virtual int GetMaxReadAheadBuffers() const { return 1; }
    virtual int GetReadAheadCount(TKarteiBlockReader& reader, TKarteiDirection direction) const;
    virtual int BufferExpand() const = 0; // buffers that a full cache grows by
    // Returns whether blocks are so small that they are read with their neighbours (FilePieces.h).
    virtual bool ReadsPieces() const { return false; }
    virtual void WriteDefinitions() {} // if they have changed

    [[noreturn]] void Raise(TKarteiErrorCode code) const;

    // Tests override these to simulate failures. ReadAt() returns less only at the end of the file.
    virtual int ReadAt(std::int64_t position, void* buffer, int count);
    virtual void WriteAt(std::int64_t position, const void* buffer, int count);

    // Read and write the file's first 512 bytes, which are encrypted there if `encipheredInFile`.
    void ReadHeaderBytes(void* header, bool encipheredInFile);
    void WriteHeaderBytes(const void* header, bool encipheredInFile);
    // Throws KARTEI_OLDVERSION or KARTEI_BADSIGNATURE if this engine can't use the file.
    void CheckVersion(int versionNum, const TMD5Digest& fileSignature,
                      const TMD5Digest& ownSignature) const;

    void TruncateTo(std::int64_t size);
    static int BlocksBefore(int nextEnding) { return nextEnding > 0 ? nextEnding - 1 : 0; }

    TKarteiBuffer* FindCached(int bufferNum);                   // nullptr if not in memory
    bool CopyBlockIfCached(int bufferNum, std::uint8_t* bytes); // in the file's format

    // Returns how many buffers fit into maxBytes: at least one, at most maxBufferCount.
    int BuffersWithin(int maxBytes, int maxBufferCount) const;

    bool FHeaderIsDirty = false;
    bool FDefinitionsAreDirty = false; // of the fields, or of the indexes

private:
    int CountToRead(TKarteiBlockReader* reader, int bufferNum, bool readAhead,
                    TKarteiDirection direction) const;
    TKarteiBuffer* ReadBlocks(std::uint8_t definitionPos, int first, int count, int wanted);
    TKarteiBuffer* AppendBlock(std::uint8_t definitionPos, int bufferNum);
    std::unique_ptr<TKarteiBuffer> AcquireBuffer(std::uint8_t definitionPos, int bufferNum);
    void FlushIfNoRoomFor(int count);
    bool MayWriteEarly() const;
    void WriteFirstChangedBlocks(std::size_t count);
    std::size_t CountBlocksToWriteTogether(std::size_t first, std::size_t end) const;
    bool CanWriteTogether(int number, int next) const;
    void WriteRun(std::size_t first, std::size_t count);
    std::int64_t BlockPosition(int bufferNum) const;
    bool AreBytesCached(std::int64_t position, int count) const;
    void DiscardReadCache();
    int ReadThroughCache(std::int64_t position, std::uint8_t* buffer, int count);
    std::uint8_t* TransferBuffer(std::size_t size); // memory for blocks that are read or written
    TKarteiBuffer* Hold(TKarteiBuffer* buffer);

    TKarteiTableContext& FTable;
    TKarteiBufferCache FCache;
    std::vector<TKarteiBuffer*> FWriteBuffers;            // changed blocks that were put back
    std::vector<std::unique_ptr<TKarteiBuffer>> FDropped; // discarded blocks that are still held
    TKarteiFilePieces FPieces;
    TKarteiFileImage FImage;
    bool FIsEndTrusted = true;
    std::unique_ptr<std::uint8_t[]> FTransfer;
    std::size_t FTransferSize = 0;
    int FMaxBuffers = 1; // current limit of the cache
    int FReadAheadBuffers = 1;
    int FHeld = 0;                       // buffers of the cache that are held
    TKarteiWriteBatch* FBatch = nullptr; // gets the writes instead of the file

    int FCacheHits = 0;
    int FCacheMisses = 0;
    int FReads = 0;
    int FWrites = 0;
    std::int64_t FTotalReads = 0;
};

// Puts a block back when the pointer to it goes out of scope:
//     TKarteiHeld<TKarteiPage> page(file.GetPage(…));
struct TKarteiPutBuffer {
    void operator()(TKarteiBuffer* buffer) const { buffer->BufferedFile().PutBuffer(buffer); }
};
template <class TBuffer>
using TKarteiHeld = std::unique_ptr<TBuffer, TKarteiPutBuffer>;

} // namespace kartei
