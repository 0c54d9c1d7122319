// Compresses whole buffers with zlib: BLOB contents, copies of files and messages to a server.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace kartei {

using TKarteiBytes = std::vector<std::uint8_t>;

inline constexpr std::size_t MaxInflatedSize = INT32_MAX; // also the limit for BLOBs

// `level` is 0 to 9. Both functions throw EError with zlib's text. InflateBuffer() fails as soon as
// the data exceeds maxSize.
TKarteiBytes DeflateBuffer(std::span<const std::uint8_t> buffer, int level);
TKarteiBytes InflateBuffer(std::span<const std::uint8_t> buffer,
                           std::size_t maxSize = MaxInflatedSize);

// The functions that the engine uses. Applications can replace them.
struct TKarteiCompression {
    std::function<TKarteiBytes(std::span<const std::uint8_t> buffer, int level)> Compress =
        DeflateBuffer;
    std::function<TKarteiBytes(std::span<const std::uint8_t> buffer, std::size_t maxSize)>
        Decompress = InflateBuffer;
};

} // namespace kartei
