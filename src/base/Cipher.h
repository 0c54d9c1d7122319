// Blowfish with 16 rounds, chained over blocks of eight bytes.
#pragma once

#include <cstddef>
#include <cstdint>

struct TBlowfishState {
    std::uint8_t IV[8];
    std::uint8_t Chain[8]; // the previous encrypted block
    std::uint32_t S[4][256];
    std::uint32_t P[18];
};
static_assert(sizeof(TBlowfishState) == 4184);

// `key` must have 1 to 56 bytes, the initialisation vector `iv` eight. nullptr means eight zero
// bytes.
void BlowfishInit(TBlowfishState& state, const void* key, std::size_t keyLength,
                  const std::uint8_t* iv = nullptr);
void BlowfishEncryptCBC(TBlowfishState& state, void* block);
void BlowfishDecryptCBC(TBlowfishState& state, void* block);
void BlowfishReset(TBlowfishState& state); // the next block starts a new chain

// Encrypt or decrypt a whole buffer in place, independently of former calls. The last (size mod 8)
// bytes stay unchanged.
void BlowfishEncryptBlocks(TBlowfishState& state, void* buffer, std::size_t size);
void BlowfishDecryptBlocks(TBlowfishState& state, void* buffer, std::size_t size);
