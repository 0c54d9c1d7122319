// zlib streams of whole buffers: BLOB contents, copies of files and messages to a server.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace kartei {

using TKarteiBytes = std::vector<std::uint8_t>;

inline constexpr std::size_t MaxInflatedSize = INT32_MAX; // of a BLOB, too

// Level 0 to 9. Both raise EError with zlib's own words; a stream that holds more than maxSize is
// refused before that much memory is taken.
TKarteiBytes DeflateBuffer(std::span<const std::uint8_t> buffer, int level);
TKarteiBytes InflateBuffer(std::span<const std::uint8_t> buffer,
                           std::size_t maxSize = MaxInflatedSize);

// An application may put its own compression in place of these two.
struct TKarteiCompression {
    std::function<TKarteiBytes(std::span<const std::uint8_t> buffer, int level)> Compress =
        DeflateBuffer;
    std::function<TKarteiBytes(std::span<const std::uint8_t> buffer, std::size_t maxSize)>
        Decompress = InflateBuffer;
};

} // namespace kartei
