/*
 * Compresses in one call, into a buffer for the worst case, but decompresses step by step into a
 * buffer that grows, since the final size isn't known before. Both functions cut the buffer to the
 * bytes produced.
 */
#include "engine/support/Compression.h"

#include "base/Errors.h"

#include <zlib.h>

#include <memory>
#include <string>

namespace kartei {

namespace {

// zlib's errors are negative. Z_NEED_DICT is positive and would pass, so InflateBuffer() replaces
// it.
void CheckZlibResult(int result, const char* operation) {
    if (result < 0) throw EError(std::string(operation) + " error: " + zError(result));
}

const std::size_t FirstOutputSize = 65536;

} // namespace

TKarteiBytes DeflateBuffer(std::span<const std::uint8_t> buffer, int level) {
    const auto inputSize = static_cast<uLong>(buffer.size());
    uLongf size = compressBound(inputSize);
    TKarteiBytes output(size);
    CheckZlibResult(compress2(output.data(), &size, buffer.data(), inputSize, level),
                    "Compression");
    output.resize(size);
    return output;
}

TKarteiBytes InflateBuffer(std::span<const std::uint8_t> buffer, std::size_t maxSize) {
    z_stream stream = {};
    // zlib doesn't write to next_in, though its type isn't const.
    stream.next_in = const_cast<std::uint8_t*>(buffer.data());
    stream.avail_in = static_cast<uInt>(buffer.size());
    CheckZlibResult(inflateInit(&stream), "Decompression");
    // Frees zlib's state even if an error is thrown below.
    const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, inflateEnd);

    // With a maxSize of 10, the buffer can grow to 11 bytes, and the 11th is the error. A full
    // buffer below the limit can therefore still grow, and inflate() gets room in each round.
    const std::size_t outputLimit = maxSize + 1; // one byte more, to notice too much data
    TKarteiBytes output(std::min(FirstOutputSize, outputLimit));
    for (int result = Z_OK; result != Z_STREAM_END;) {
        if (stream.total_out == output.size())
            output.resize(std::min(output.size() * 2, outputLimit));
        stream.next_out = output.data() + stream.total_out;
        stream.avail_out = static_cast<uInt>(output.size() - stream.total_out);
        result = inflate(&stream, Z_NO_FLUSH);
        // The output has room, so Z_BUF_ERROR means that the input ended too early.
        CheckZlibResult(result == Z_NEED_DICT ? Z_DATA_ERROR : result, "Decompression");
        if (stream.total_out > maxSize) CheckZlibResult(Z_BUF_ERROR, "Decompression");
    }
    // Input behind the end of the stream is ignored.
    output.resize(stream.total_out);
    return output;
}

} // namespace kartei
