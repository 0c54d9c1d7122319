#include "engine/storage/BlobBuffer.h"

#include "engine/storage/EngineFiles.h"

namespace kartei {

void TKarteiBlobBuffer::SetSize(int value) {
    if (value == Size()) return;
    Buffer.resize(value);
    IsDirty = true;
}

void TKarteiBlobBuffer::CompressBuffer(const TKarteiEngineFiles& engine) {
    if (FieldDefinition.Compression > 0 && !Buffer.empty())
        Buffer = engine.Compress(Buffer, FieldDefinition.Compression);
}

void TKarteiBlobBuffer::DecompressBuffer(const TKarteiEngineFiles& engine) {
    if (FieldDefinition.Compression > 0 && !Buffer.empty()) Buffer = engine.Decompress(Buffer);
}

} // namespace kartei
