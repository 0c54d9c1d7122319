#include "engine/storage/BlobBlock.h"

#include "engine/storage/BlobFile.h"
#include "engine/support/errors/EngineError.h"

#include <algorithm>

namespace kartei {

static const TKarteiBlobFile& FileOf(const TKarteiBlock& block) {
    return static_cast<const TKarteiBlobFile&>(block.BufferedFile());
}

TKarteiBlock::TKarteiBlock(TKarteiBlobFile& file) : TKarteiBuffer(file, file.BufferSize()) {}

void TKarteiBlock::Initialize(std::uint8_t definitionPos) {
    SetSize(FileOf(*this).BufferSize());
    TKarteiBuffer::Initialize(definitionPos);
    FHeader = {};
}

void TKarteiBlock::Copy(const TKarteiBuffer& bufferToCopy) {
    TKarteiBuffer::Copy(bufferToCopy);
    FHeader = static_cast<const TKarteiBlock&>(bufferToCopy).FHeader;
}

void TKarteiBlock::CheckRange(int offset, int length) const {
    if (offset >= 0 && length >= 0 && length <= Size() - offset) return;
    const TKarteiTableContext& table = FileOf(*this).Table();
    RaiseError(KARTEI_INVALIDBLOBLEN,
               {.TableName = table.ProperTableName(), .DatabaseName = table.ProperDatabaseName()});
}

// Uses copy_n instead of memcpy, since blobBuffer may be null for an empty BLOB.
int TKarteiBlock::GetBlockData(int offset, int lengthToGet, void* blobBuffer) const {
    const int length = std::min(lengthToGet, Length());
    CheckRange(0, lengthToGet);
    CheckRange(offset, length);
    std::copy_n(Buffer() + offset, length, static_cast<std::uint8_t*>(blobBuffer));
    return length;
}

int TKarteiBlock::PutBlockData(int offset, int lengthToSet, const void* blobBuffer) {
    CheckRange(offset, lengthToSet);
    std::copy_n(static_cast<const std::uint8_t*>(blobBuffer), lengthToSet, Buffer() + offset);
    FHeader.Length = static_cast<std::uint16_t>(offset + lengthToSet);
    SetIsDirty(true);
    return lengthToSet;
}

void TKarteiBlock::TruncateBlockData(int offset) {
    CheckRange(offset, 1);
    std::memset(Buffer() + offset, 0, Size() - offset);
    FHeader.Length = static_cast<std::uint16_t>(offset);
    SetIsDirty(true);
}

void TKarteiBlock::Read(std::uint8_t* readBuffer) {
    const TKarteiBlobFile& file = FileOf(*this);
    if (file.Enciphered()) file.Table().Decrypt(readBuffer, file.IOBlockSize());
    std::memcpy(&FHeader, readBuffer, BlockHeaderSize);
    SetSize(file.BufferSize());
    std::memcpy(Buffer(), readBuffer + BlockHeaderSize, Size());
}

void TKarteiBlock::Write(std::uint8_t* writeBuffer) const {
    const TKarteiBlobFile& file = FileOf(*this);
    std::memcpy(writeBuffer, &FHeader, BlockHeaderSize);
    std::memcpy(writeBuffer + BlockHeaderSize, Buffer(), file.BufferSize());
    if (file.Enciphered()) file.Table().Encrypt(writeBuffer, file.IOBlockSize());
}

} // namespace kartei
