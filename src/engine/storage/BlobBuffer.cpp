#include "engine/storage/BlobBuffer.h"

#include "engine/session/EngineManager.h"

namespace kartei {

void TKarteiBlobBuffer::SetSize(int value) {
    if (value == Size()) return;
    Buffer.resize(value);
    IsDirty = true;
}

void TKarteiBlobBuffer::CompressBuffer(const TKarteiEngineManager& engine) {
    if (FieldDefinition.Compression > 0 && !Buffer.empty())
        Buffer = engine.Compress(Buffer, FieldDefinition.Compression);
}

void TKarteiBlobBuffer::DecompressBuffer(const TKarteiEngineManager& engine) {
    if (FieldDefinition.Compression > 0 && !Buffer.empty()) Buffer = engine.Decompress(Buffer);
}

} // namespace kartei
