#include "base/Cipher.h"

#include "base/CipherTables.h"

#include <cstring>
#include <utility>

namespace {

struct Halves {
    std::uint32_t Left, Right;
};

std::uint32_t ReadWord(const std::uint8_t* bytes) {
    return std::uint32_t(bytes[0]) << 24 | std::uint32_t(bytes[1]) << 16 |
           std::uint32_t(bytes[2]) << 8 | bytes[3];
}

void WriteWord(std::uint8_t* bytes, std::uint32_t word) {
    for (int i = 0; i < 4; ++i) bytes[i] = static_cast<std::uint8_t>(word >> (24 - 8 * i));
}

Halves ReadBlock(const std::uint8_t* bytes) {
    return {ReadWord(bytes), ReadWord(bytes + 4)};
}

void WriteBlock(std::uint8_t* bytes, Halves block) {
    WriteWord(bytes, block.Left);
    WriteWord(bytes + 4, block.Right);
}

std::uint32_t Mix(const TBlowfishState& state, std::uint32_t x) {
    return ((state.S[0][x >> 24] + state.S[1][x >> 16 & 255]) ^ state.S[2][x >> 8 & 255]) +
           state.S[3][x & 255];
}

Halves Encipher(const TBlowfishState& state, Halves block) {
    auto [left, right] = block;
    for (int i = 0; i < 16; i += 2) {
        left ^= state.P[i];
        right ^= Mix(state, left) ^ state.P[i + 1];
        left ^= Mix(state, right);
    }
    return {right ^ state.P[17], left ^ state.P[16]};
}

Halves Decipher(const TBlowfishState& state, Halves block) {
    auto [left, right] = block;
    for (int i = 17; i > 1; i -= 2) {
        left ^= state.P[i];
        right ^= Mix(state, left) ^ state.P[i - 1];
        left ^= Mix(state, right);
    }
    return {right ^ state.P[0], left ^ state.P[1]};
}

Halves operator^(Halves a, Halves b) {
    return {a.Left ^ b.Left, a.Right ^ b.Right};
}

} // namespace

void BlowfishInit(TBlowfishState& state, const void* key, std::size_t keyLength,
                  const std::uint8_t* iv) {
    std::memset(state.IV, 0, sizeof state.IV);
    if (iv) std::memcpy(state.IV, iv, sizeof state.IV);
    BlowfishReset(state);

    std::memcpy(state.S, cipher_tables::S, sizeof state.S);
    auto bytes = static_cast<const std::uint8_t*>(key);
    std::size_t pos = 0;
    for (int i = 0; i < 18; ++i) {
        std::uint32_t word = 0;
        for (int k = 0; k < 4; ++k) {
            word = word << 8 | bytes[pos];
            pos = (pos + 1) % keyLength;
        }
        state.P[i] = cipher_tables::P[i] ^ word;
    }

    Halves block{0, 0};
    const auto replace = [&](std::uint32_t* words, int count) {
        for (int i = 0; i < count; i += 2) {
            block = Encipher(state, block);
            words[i] = block.Left;
            words[i + 1] = block.Right;
        }
    };
    replace(state.P, 18);
    for (auto& box : state.S) replace(box, 256);
}

void BlowfishEncryptCBC(TBlowfishState& state, void* block) {
    auto bytes = static_cast<std::uint8_t*>(block);
    WriteBlock(bytes, Encipher(state, ReadBlock(bytes) ^ ReadBlock(state.Chain)));
    std::memcpy(state.Chain, bytes, sizeof state.Chain);
}

void BlowfishDecryptCBC(TBlowfishState& state, void* block) {
    auto bytes = static_cast<std::uint8_t*>(block);
    const Halves enciphered = ReadBlock(bytes);
    WriteBlock(bytes, Decipher(state, enciphered) ^ ReadBlock(state.Chain));
    WriteBlock(state.Chain, enciphered);
}

void BlowfishReset(TBlowfishState& state) {
    std::memcpy(state.Chain, state.IV, sizeof state.Chain);
}

void BlowfishEncryptBlocks(TBlowfishState& state, void* buffer, std::size_t size) {
    auto bytes = static_cast<std::uint8_t*>(buffer);
    BlowfishReset(state);
    for (std::size_t pos = 0; pos + 8 <= size; pos += 8) BlowfishEncryptCBC(state, bytes + pos);
    BlowfishReset(state);
}

void BlowfishDecryptBlocks(TBlowfishState& state, void* buffer, std::size_t size) {
    auto bytes = static_cast<std::uint8_t*>(buffer);
    BlowfishReset(state);
    for (std::size_t pos = 0; pos + 8 <= size; pos += 8) BlowfishDecryptCBC(state, bytes + pos);
    BlowfishReset(state);
}
