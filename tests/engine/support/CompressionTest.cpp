/*
 * Checks that InflateBuffer restores what DeflateBuffer packed, that it keeps to an output limit,
 * and which error texts damaged streams give.
 */
#include "engine/support/Compression.h"

#include "base/Errors.h"

#include <gtest/gtest.h>

#include <random>

using namespace kartei;

namespace {

// An empty result means that the stream was accepted.
std::string ErrorOf(const TKarteiBytes& stream) {
    try {
        InflateBuffer(stream);
        return "";
    } catch (const EError& e) {
        return e.what();
    }
}

} // namespace

TEST(Compression, DecompressingRestoresTheBytes) {
    TKarteiBytes noise(300'000);
    std::minstd_rand random;
    for (std::uint8_t& byte : noise) byte = static_cast<std::uint8_t>(random() >> 8);
    // The noise hardly shrinks, while the five million equal bytes unpack to many times the size
    // of their stream.
    for (const TKarteiBytes& bytes : {TKarteiBytes(), TKarteiBytes(1, 'x'), TKarteiBytes(65536),
                                      TKarteiBytes(5'000'000, 7), noise}) {
        for (const int level : {0, 1, 6, 9}) {
            EXPECT_EQ(InflateBuffer(DeflateBuffer(bytes, level)), bytes);
        }
    }
}

TEST(Compression, StopsAtItsLimit) {
    for (const std::size_t size : {1, 65535, 65536, 65537, 300'000}) {
        const TKarteiBytes stream = DeflateBuffer(TKarteiBytes(size), 6);
        EXPECT_EQ(InflateBuffer(stream, size).size(), size);
        // For size 1 both limits below are 0, so 0 must count as a real limit and not as
        // "unlimited".
        EXPECT_THROW(InflateBuffer(stream, size - 1), EError) << size;
        EXPECT_THROW(InflateBuffer(stream, size / 2), EError) << size;
    }
}

TEST(Compression, DamagedStreams) {
    const TKarteiBytes good = DeflateBuffer(TKarteiBytes(1000, 'x'), 6);
    TKarteiBytes bad = good;
    bad.back() ^= 1; // damages the checksum
    EXPECT_EQ(ErrorOf(bad), "Decompression error: data error");
    bad = good;
    // Without its last byte the checksum is incomplete, so the stream counts as unfinished rather
    // than wrong.
    bad.pop_back();
    EXPECT_EQ(ErrorOf(bad), "Decompression error: buffer error");
    EXPECT_EQ(ErrorOf({}), "Decompression error: buffer error");
    // Bit 0x20 of 0xBB asks for the dictionary. The header itself is valid, because 0x78BB = 30907
    // is a multiple of 31.
    bad = {0x78, 0xBB, 0, 0, 0, 1}; // a stream that needs a dictionary
    EXPECT_EQ(ErrorOf(bad), "Decompression error: data error");
}
