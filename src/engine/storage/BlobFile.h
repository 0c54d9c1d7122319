// The BLOB file of a table: chains of blocks with the contents of BLOB fields. The record holds the
// number of a chain's first block.
//
// A chain never gets shorter: blocks that a smaller content no longer needs stay linked and are
// used again. The data file must be open.
#pragma once

#include "engine/storage/BlobBlock.h"
#include "engine/storage/BufferedFile.h"

namespace kartei {

class TKarteiDataFile;
class TKarteiEngineFiles;
class THeaderFindings;

class TKarteiBlobFile final : public TKarteiBufferedFile {
public:
    TKarteiBlobFile(TKarteiEngineFiles& engine, TKarteiTableContext& table,
                    const TKarteiDataFile& dataFile);

    void OpenFile() override;
    void CreateFile() override; // next call WriteHeader and InitializeBuffers

    TKarteiBlock* GetBlock(TKarteiBlockReader* reader, int blockNum, bool readAhead = false,
                           TKarteiDirection direction = dirNone);

    // Returns the stored size of a BLOB. Throws KARTEI_MEMOCORRUPT if it is negative or more than
    // the whole file holds.
    int StoredLength(const TKarteiBlock& firstBlock) const;

    void GetHeader(TKarteiBlobHeader& header) const { header = FHeader; }
    void SetHeader(const TKarteiBlobHeader& header) { FHeader = header; } // for a remote table

    // Returns the number of the first free block, or else the number behind the last block.
    int GetNextFreeBlockNumber() const;
    void SetNextFreeBlockNumber(int value); // 0: no block is free

    bool Enciphered() const;

    int IOBlockSize() const override;
    int BufferSize() const override;
    std::int64_t HeaderSize() const override { return FileHeaderSize; }
    int IOBlocksUsed() const override { return BlocksBefore(FHeader.NextEndingBlock); }
    std::int32_t LastUpdateStamp() const override { return FHeader.UpdateStamp; }

    void ReadHeader() override;
    bool WriteHeader(bool forceHeader) override;
    void UpdateHeaderStamp() override;
    void ClearHeader() override;
    void CheckHeader() override;
    bool RepairHeader(const TKarteiLogEvent& log, bool verifyOnly) override;
    [[noreturn]] void RaiseCorruptError() const override; // KARTEI_MEMOCORRUPT

protected:
    std::unique_ptr<TKarteiBuffer> CreateBuffer() override;
    void CheckGrowth() const override;
    void AddBlock() override;
    int GetMaxBuffers() const override;
    int GetReadAheadCount(TKarteiBlockReader& reader, TKarteiDirection direction) const override;
    int BufferExpand() const override { return 32; }

private:
    bool FreeBlockIsValid() const;
    void CheckAndRepairBlockCount(THeaderFindings& findings);

    TKarteiEngineFiles& FEngine;
    const TKarteiDataFile& FDataFile;
    TKarteiBlobHeader FHeader;
};

} // namespace kartei
