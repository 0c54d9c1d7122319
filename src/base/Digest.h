// MD5 as in RFC 1321, for signatures of files, hashes of records, and cipher keys made of
// passwords.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// The 16 digest bytes in their standard order: A holds the first four, lowest byte first.
struct TMD5Digest {
    std::uint32_t A = 0, B = 0, C = 0, D = 0;

    bool operator==(const TMD5Digest&) const = default;
};
static_assert(sizeof(TMD5Digest) == 16);

struct TMD5Context {
    std::uint32_t State[4];
    std::uint32_t BitCount[2]; // low word first
    std::uint8_t Buffer[64];
};

void MD5Init(TMD5Context& context);
void MD5Update(TMD5Context& context, const void* data, std::size_t count);
void MD5Final(TMD5Digest& digest, TMD5Context& context); // wipes the context

void MD5Buffer(const void* data, std::size_t count, TMD5Digest& digest);
void MD5String(std::string_view text, TMD5Digest& digest);

// Returns 32 upper-case hexadecimal digits.
std::string DigestToHex(const TMD5Digest& digest);
