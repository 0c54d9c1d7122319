// zlib streams of whole buffers: BLOB contents, copies of files and messages to a server.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace kartei {

using TKarteiBytes = std::vector<std::uint8_t>;

// Level 0 to 9. Both raise EError with zlib's own words.
TKarteiBytes DeflateBuffer(std::span<const std::uint8_t> buffer, int level);
TKarteiBytes InflateBuffer(std::span<const std::uint8_t> buffer);

// An application may put its own compression in place of these two.
struct TKarteiCompression {
    std::function<TKarteiBytes(std::span<const std::uint8_t> buffer, int level)> Compress =
        DeflateBuffer;
    std::function<TKarteiBytes(std::span<const std::uint8_t> buffer)> Decompress = InflateBuffer;
};

} // namespace kartei
