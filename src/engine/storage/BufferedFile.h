// The common base of a table's data, index and BLOB file: a header and numbered blocks, of which
// the ones used last stay in memory.
//
// Neighbouring blocks come in with one read and go out with one write. Changed blocks reach the
// file through the journal when the table flushes them. Only in exclusive use and outside a
// transaction may a full cache write them earlier, and directly; everywhere else it grows.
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

    // The block is held until PutBuffer. Null: another user has changed the table, start over.
    // The number behind the last block appends an empty one. definitionPos is the index that a page
    // belongs to.
    TKarteiBuffer* GetBuffer(TKarteiBlockReader* reader, std::uint8_t definitionPos, int bufferNum,
                             bool readAhead = false, TKarteiDirection direction = dirNone);
    void PutBuffer(TKarteiBuffer* buffer); // null does nothing

    // All blocks with one read, unless they are more than so many bytes. Under the table's lock.
    void ReadWhole(int mostBytes);
    bool IsReadWhole(int mostBytes) const; // or never will be

    // Writes the changed blocks; true when there were any. What a failed write leaves behind stays
    // changed and is written by the next flush.
    bool FlushBuffers();
    // Forgets all blocks and their changes. Those that somebody holds live until they are put back.
    void FreeBuffers();
    // Gives memory back that the cache took beyond its limit.
    void AdjustBuffers();

    // All that waits to be written.
    struct TChanges {
        bool Header = false;
        bool Definitions = false;
        std::vector<TKarteiBuffer*> Blocks;
    };
    bool HasChanges() const {
        return FHeaderIsDirty || FDefinitionsAreDirty || !FWriteBuffers.empty();
    }
    TChanges Changes() const { return {FHeaderIsDirty, FDefinitionsAreDirty, FWriteBuffers}; }
    std::int64_t ChangedBytes() const { return std::ssize(FWriteBuffers) * IOBlockSize(); }
    void SetHeaderIsDirty() { FHeaderIsDirty = true; }
    // The header with a new stamp, then definitions and blocks. They count as written from now on;
    // should the batch fail, RestoreChanges must come before any block is fetched.
    void WriteChanges(TKarteiWriteBatch& batch);
    void RestoreChanges(TChanges changes);

    virtual int IOBlockSize() const = 0; // in the file
    virtual int BufferSize() const = 0;  // the contents in memory
    virtual std::int64_t HeaderSize() const = 0;
    virtual int IOBlocksUsed() const = 0; // the highest block number
    virtual std::int32_t LastUpdateStamp() const = 0;
    // Blocks that were appended count although they may not be in the file yet.
    std::int64_t FileSize() const {
        return HeaderSize() + std::int64_t(IOBlocksUsed()) * IOBlockSize();
    }

    virtual void ReadHeader() = 0;
    virtual bool WriteHeader(bool forceHeader) = 0; // false when there was nothing to write
    virtual void UpdateHeaderStamp() = 0;
    virtual void ClearHeader() = 0; // it has no blocks any more; CutExcess drops them
    virtual void CheckHeader() = 0;
    // True when nothing was wrong. Mends in memory unless verifyOnly.
    virtual bool RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) = 0;
    bool CheckForChanges(); // reads the header again: has another user written it?
    // Before the next block is appended, the header's count must prove to fit the file's size.
    void DistrustEnd() { FIsEndTrusted = false; }
    void CutExcess(); // what lies behind the last block

    [[noreturn]] virtual void RaiseCorruptError() const = 0;

    // After the file has been opened, or created and described.
    void InitializeBuffers();

    int CacheHits() const { return FCacheHits; }
    int CacheMisses() const { return FCacheMisses; }
    int Reads() const { return FReads; }
    std::int64_t TotalReads() const { return FTotalReads; } // bytes
    int Writes() const { return FWrites; }
    int ReadAheadBuffers() const { return FReadAheadBuffers; }

    bool BufferAll = false; // never make room for a block: the temporary index of a query result

    TKarteiTableContext& Table() const { return FTable; }

protected:
    virtual std::unique_ptr<TKarteiBuffer> CreateBuffer() = 0;
    virtual void CheckGrowth() const = 0; // raises KARTEI_TABLEFULL when no block may be added
    virtual void AddBlock() = 0;          // counts one more block
    virtual int GetMaxBuffers() const = 0;
    virtual int GetMaxReadAheadBuffers() const { return 1; }
    virtual int GetReadAheadCount(TKarteiBlockReader& reader, TKarteiDirection direction) const;
    virtual int BufferExpand() const = 0; // buffers that a full cache grows by
    // Blocks are much smaller than what a read costs: their neighbours come in with them.
    virtual bool ReadsPieces() const { return false; }
    virtual void WriteDefinitions() {} // when they have changed

    [[noreturn]] void Raise(TKarteiErrorCode code) const; // with the table's names

    // Tests let these fail.
    virtual int ReadAt(std::int64_t position, void* buffer, int count); // fewer at the file's end
    virtual void WriteAt(std::int64_t position, const void* buffer, int count);

    // The first 512 bytes of the file. An enciphered copy is written, the header itself stays
    // plain.
    void LoadHeader(void* header, bool enciphered);
    void SaveHeader(const void* header, bool enciphered);
    // Raises KARTEI_OLDVERSION or KARTEI_BADSIGNATURE.
    void CheckVersion(int versionNum, const TMD5Digest& fileSignature,
                      const TMD5Digest& ownSignature) const;

    void TruncateTo(std::int64_t size);
    static int BlocksBefore(int nextEnding) { return nextEnding > 0 ? nextEnding - 1 : 0; }

    // The ways to a block that need neither lock nor read: from the cache, and as it is in the
    // file.
    TKarteiBuffer* FindCached(int bufferNum);
    bool CopyStored(int bufferNum, std::uint8_t* bytes);

    // The usual limit of a cache: so many bytes, at most so many buffers, at least one.
    int BuffersWithin(int maxBufferSize, int maxBufferCount) const;

    bool FHeaderIsDirty = false;
    bool FDefinitionsAreDirty = false; // of the fields, or of the indexes

private:
    int CountToRead(TKarteiBlockReader* reader, int bufferNum, bool readAhead,
                    TKarteiDirection direction) const;
    TKarteiBuffer* ReadBlocks(std::uint8_t definitionPos, int first, int count, int wanted);
    TKarteiBuffer* AppendBlock(std::uint8_t definitionPos, int bufferNum);
    std::unique_ptr<TKarteiBuffer> AcquireBuffer(std::uint8_t definitionPos, int bufferNum);
    void MakeRoom(int count);
    bool MayWriteEarly() const;
    void WriteFirst(std::size_t count);
    std::size_t RunLength(std::size_t first, std::size_t end) const;
    bool IsInReach(int number, int next) const;
    void WriteRun(std::size_t first, std::size_t count);
    std::int64_t BlockPosition(int bufferNum) const;
    bool IsAtHand(std::int64_t position, int count) const; // without a read
    void ForgetStored();
    int ReadStored(std::int64_t position, std::uint8_t* buffer, int count);
    std::uint8_t* Transfer(std::size_t size); // memory for blocks on their way in or out
    TKarteiBuffer* Hold(TKarteiBuffer* buffer);

    TKarteiTableContext& FTable;
    TKarteiBufferCache FCache;
    std::vector<TKarteiBuffer*> FWriteBuffers;            // changed and given back, in that order
    std::vector<std::unique_ptr<TKarteiBuffer>> FDropped; // forgotten while somebody held them
    TKarteiFilePieces FPieces;
    TKarteiFileImage FImage;
    bool FIsEndTrusted = true;
    std::unique_ptr<std::uint8_t[]> FTransfer;
    std::size_t FTransferSize = 0;
    int FMaxBuffers = 1; // what the cache may hold at present
    int FReadAheadBuffers = 1;
    int FHeld = 0;                       // buffers of the cache that somebody holds
    TKarteiWriteBatch* FBatch = nullptr; // takes the writes in place of the file

    int FCacheHits = 0;
    int FCacheMisses = 0;
    int FReads = 0;
    int FWrites = 0;
    std::int64_t FTotalReads = 0;
};

// Gives a block back when it goes: TKarteiHeld<TKarteiPage> page(file.GetPage(…)).
struct TKarteiPutBuffer {
    void operator()(TKarteiBuffer* buffer) const { buffer->BufferedFile().PutBuffer(buffer); }
};
template <class TBuffer>
using TKarteiHeld = std::unique_ptr<TBuffer, TKarteiPutBuffer>;

} // namespace kartei
