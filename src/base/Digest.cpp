#include "base/Digest.h"

#include <algorithm>
#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little,
              "table files hold numbers low byte first");

namespace {

const int Rotations[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

// MD5's constants: the integer parts of 2^32 * |sin(i + 1)|.
const std::uint32_t Sines[64] = {
    0xD76AA478, 0xE8C7B756, 0x242070DB, 0xC1BDCEEE, 0xF57C0FAF, 0x4787C62A, 0xA8304613, 0xFD469501,
    0x698098D8, 0x8B44F7AF, 0xFFFF5BB1, 0x895CD7BE, 0x6B901122, 0xFD987193, 0xA679438E, 0x49B40821,
    0xF61E2562, 0xC040B340, 0x265E5A51, 0xE9B6C7AA, 0xD62F105D, 0x02441453, 0xD8A1E681, 0xE7D3FBC8,
    0x21E1CDE6, 0xC33707D6, 0xF4D50D87, 0x455A14ED, 0xA9E3E905, 0xFCEFA3F8, 0x676F02D9, 0x8D2A4C8A,
    0xFFFA3942, 0x8771F681, 0x6D9D6122, 0xFDE5380C, 0xA4BEEA44, 0x4BDECFA9, 0xF6BB4B60, 0xBEBFBC70,
    0x289B7EC6, 0xEAA127FA, 0xD4EF3085, 0x04881D05, 0xD9D4D039, 0xE6DB99E5, 0x1FA27CF8, 0xC4AC5665,
    0xF4292244, 0x432AFF97, 0xAB9423A7, 0xFC93A039, 0x655B59C3, 0x8F0CCC92, 0xFFEFF47D, 0x85845DD1,
    0x6FA87E4F, 0xFE2CE6E0, 0xA3014314, 0x4E0811A1, 0xF7537E82, 0xBD3AF235, 0x2AD7D2BB, 0xEB86D391};

void Transform(std::uint32_t (&state)[4], const void* block) {
    std::uint32_t words[16];
    std::memcpy(words, block, sizeof words);

    std::uint32_t a = state[0], b = state[1], c = state[2], d = state[3];
    const auto step = [&](int i, std::uint32_t mixed, int word) {
        const std::uint32_t turned =
            std::rotl(a + mixed + Sines[i] + words[word & 15], Rotations[i / 16][i % 4]);
        a = d;
        d = c;
        c = b;
        b += turned;
    };
    for (int i = 0; i < 16; ++i) step(i, (b & c) | (~b & d), i);
    for (int i = 16; i < 32; ++i) step(i, (d & b) | (~d & c), 5 * i + 1);
    for (int i = 32; i < 48; ++i) step(i, b ^ c ^ d, 3 * i + 5);
    for (int i = 48; i < 64; ++i) step(i, c ^ (b | ~d), 7 * i);

    state[0] += a;
    state[1] += b;
    state[2] += c;
    state[3] += d;
}

} // namespace

void MD5Init(TMD5Context& context) {
    context = {{0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476}, {}, {}};
}

void MD5Update(TMD5Context& context, const void* data, std::size_t count) {
    auto bytes = static_cast<const std::uint8_t*>(data);
    std::size_t used = context.BitCount[0] / 8 % 64;
    const std::uint64_t bits =
        (std::uint64_t(context.BitCount[1]) << 32 | context.BitCount[0]) + std::uint64_t(count) * 8;
    context.BitCount[0] = static_cast<std::uint32_t>(bits);
    context.BitCount[1] = static_cast<std::uint32_t>(bits >> 32);

    while (count > 0) {
        if (used == 0 && count >= 64) {
            Transform(context.State, bytes);
            bytes += 64;
            count -= 64;
            continue;
        }
        const std::size_t part = std::min(count, 64 - used);
        std::memcpy(context.Buffer + used, bytes, part);
        bytes += part;
        count -= part;
        used = (used + part) % 64;
        if (used == 0) Transform(context.State, context.Buffer);
    }
}

void MD5Final(TMD5Digest& digest, TMD5Context& context) {
    static const std::uint8_t Padding[64] = {0x80};
    std::uint32_t length[2] = {context.BitCount[0], context.BitCount[1]};
    const std::size_t used = length[0] / 8 % 64;
    MD5Update(context, Padding, used < 56 ? 56 - used : 120 - used);
    MD5Update(context, length, sizeof length);
    digest = {context.State[0], context.State[1], context.State[2], context.State[3]};
    context = {};
}

void MD5Buffer(const void* data, std::size_t count, TMD5Digest& digest) {
    TMD5Context context;
    MD5Init(context);
    MD5Update(context, data, count);
    MD5Final(digest, context);
}

void MD5String(std::string_view text, TMD5Digest& digest) {
    MD5Buffer(text.data(), text.size(), digest);
}

std::string DigestToHex(const TMD5Digest& digest) {
    static const char Digits[] = "0123456789ABCDEF";
    std::string result;
    for (std::uint32_t word : {digest.A, digest.B, digest.C, digest.D}) {
        for (int i = 0; i < 4; ++i, word >>= 8) {
            result += Digits[word >> 4 & 15];
            result += Digits[word & 15];
        }
    }
    return result;
}
