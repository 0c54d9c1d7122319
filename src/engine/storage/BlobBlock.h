// One block of the BLOB file: 18 bytes of header, then its part of a BLOB's contents.
#pragma once

#include "engine/storage/BufferCache.h"
#include "engine/storage/TableFormats.h"

namespace kartei {

class TKarteiBlobFile;

class TKarteiBlock final : public TKarteiBuffer {
public:
    explicit TKarteiBlock(TKarteiBlobFile& file);

    // The setters mark the block dirty if the value changes.
    int PrevNumber() const { return FHeader.PrevNumber; }
    void SetPrevNumber(int value) { Set(FHeader.PrevNumber, value); }
    int NextNumber() const { return FHeader.NextNumber; }
    void SetNextNumber(int value) { Set(FHeader.NextNumber, value); }
    int Length() const { return FHeader.Length; }
    int Signature() const { return FHeader.Signature; }
    void SetSignature(int value) { Set(FHeader.Signature, value); }
    int TotalLength() const { return FHeader.TotalLength; }
    void SetTotalLength(int value) { Set(FHeader.TotalLength, value); }

    // Return the number of bytes copied, and throw KARTEI_INVALIDBLOBLEN if these don't fit in the
    // block.
    int GetBlockData(int offset, int lengthToGet, void* blobBuffer) const;
    int PutBlockData(int offset, int lengthToSet, const void* blobBuffer);
    void TruncateBlockData(int offset);

    void Initialize(std::uint8_t definitionPos) override;
    void Copy(const TKarteiBuffer& bufferToCopy) override;
    void Read(std::uint8_t* readBuffer) override;
    void Write(std::uint8_t* writeBuffer) const override;

private:
    void Set(TKarteiInt32& field, int value) {
        if (field == value) return;
        field = value;
        SetIsDirty(true);
    }
    void CheckRange(int offset, int length) const;

    TKarteiBlockHeader FHeader;
};

} // namespace kartei
