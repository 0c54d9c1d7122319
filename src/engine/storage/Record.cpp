#include "engine/storage/Record.h"

#include "engine/storage/DataFile.h"

namespace kartei {

TKarteiRecord::TKarteiRecord(TKarteiDataFile& file) : TKarteiBuffer(file, file.BufferSize()) {}

void TKarteiRecord::SetStatus(TKarteiRecordStatus value) {
    Buffer()[0] = value;
    SetIsDirty(true);
}

void TKarteiRecord::SetNextFreeNumber(int value) {
    SetOriginalNumber(value);
    SetIsDirty(true);
}

void TKarteiRecord::SetID(int value) {
    StoreValue<std::int32_t>(Buffer() + 5, value);
    SetIsDirty(true);
}

void TKarteiRecord::SetHash(const TMD5Digest& value) {
    StoreValue(Buffer() + 9, value);
    SetIsDirty(true);
}

void TKarteiRecord::Initialize(std::uint8_t definitionPos) {
    SetSize(BufferedFile().BufferSize());
    TKarteiBuffer::Initialize(definitionPos);
}

void TKarteiRecord::Read(std::uint8_t* readBuffer) {
    const auto& file = static_cast<const TKarteiDataFile&>(BufferedFile());
    const int length = file.BufferSize();
    if (file.Encrypted()) file.Table().Decrypt(readBuffer, length);
    SetSize(length);
    std::memcpy(Buffer(), readBuffer, length);
}

void TKarteiRecord::Write(std::uint8_t* writeBuffer) const {
    const auto& file = static_cast<const TKarteiDataFile&>(BufferedFile());
    const int length = file.BufferSize();
    std::memcpy(writeBuffer, Buffer(), length);
    if (file.Encrypted()) file.Table().Encrypt(writeBuffer, length);
}

} // namespace kartei
