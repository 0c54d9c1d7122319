/*
 * Computes the MD5 digests by which files are matched to the engine's signature, and turns
 * exceptions from the compression into the engine's own error codes.
 */
#include "engine/storage/EngineFiles.h"

#include "engine/support/errors/EngineError.h"

namespace kartei {

bool TKarteiEngineFiles::AcceptsSignature(const TMD5Digest& digest) const {
    TMD5Digest defaultSignature;
    // A newly made settings object supplies the default text, whatever Signature this engine has
    // been given.
    MD5String(TKarteiEngineSettings().Signature, defaultSignature);
    return digest == SignatureDigest() || digest == defaultSignature;
}

TMD5Digest TKarteiEngineFiles::SignatureDigest() const {
    TMD5Digest digest;
    MD5String(Signature, digest);
    return digest;
}

TKarteiBytes TKarteiEngineFiles::Compress(std::span<const std::uint8_t> buffer, int level) const {
    try {
        return Files.Compression.Compress(buffer, level);
    } catch (const std::exception&) {
        RaiseError(KARTEI_COMPRESS);
    }
}

TKarteiBytes TKarteiEngineFiles::Decompress(std::span<const std::uint8_t> buffer,
                                            std::size_t maxSize) const {
    try {
        return Files.Compression.Decompress(buffer, maxSize);
    } catch (const std::exception&) {
        RaiseError(KARTEI_UNCOMPRESS);
    }
}

} // namespace kartei
