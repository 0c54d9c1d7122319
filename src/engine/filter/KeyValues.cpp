/*
 * Turns the bytes of an index key back into a column value, so that a condition can be evaluated
 * on a key as on a record. The first byte is 0 for Null, and the value follows it.
 */
#include "engine/filter/KeyValues.h"

#include "engine/support/Decimals.h"

#include <bit>
#include <cstring>

namespace kartei {

static std::uint64_t ReadBigEndian(const std::uint8_t* bytes, int size) {
    std::uint64_t value = 0;
    // The highest byte comes first, so that comparing bytes compares numbers: 01 02 gives 1 * 256
    // + 2 = 258.
    for (int i = 0; i < size; i++) value = value << 8 | bytes[i];
    return value;
}

// In keys, signed numbers have an inverted top bit, and negative doubles have all bits inverted.
void ReadKeyValue(const TKarteiFieldDefinition& field, const std::uint8_t* key,
                  TKarteiExprToken& column) {
    constexpr std::uint64_t topBit = 1ULL << 63;
    column.IsNull = *key == 0;
    const std::uint8_t* const bytes = key + 1;
    const auto* const text = reinterpret_cast<const char*>(bytes);
    switch (field.DataType) {
    case dtString:
        // A text that fills the whole field has no zero byte at its end, so the length is limited.
        return column.SetText({text, strnlen(text, field.DataSize)});
    case dtDate:
    case dtInteger:
    case dtTime:
        // The shift binds before the XOR and moves the top bit to bit 31: 80 00 00 05 gives 5, and
        // 7F FF FF FF gives -1.
        return column.Value.Put<std::int32_t>(
            static_cast<std::int32_t>(ReadBigEndian(bytes, 4) ^ topBit >> 32));
    case dtBoolean:
    case dtWord:
        return column.Value.Put<std::uint16_t>(static_cast<std::uint16_t>(ReadBigEndian(bytes, 2)));
    case dtSmallInt:
        return column.Value.Put<std::int16_t>(
            static_cast<std::int16_t>(ReadBigEndian(bytes, 2) ^ topBit >> 48));
    case dtFloat:
    case dtTimestamp: {
        const std::uint64_t bits = ReadBigEndian(bytes, 8);
        return column.Value.Put<double>(
            std::bit_cast<double>(bits & topBit ? bits ^ topBit : ~bits));
    }
    case dtBcd:
        return column.Value.Put<TKarteiBcd>(
            CurrencyToBcd(4, static_cast<TKarteiCurrency>(ReadBigEndian(bytes, 8) ^ topBit)));
    case dtLargeInt:
        return column.Value.Put<std::int64_t>(
            static_cast<std::int64_t>(ReadBigEndian(bytes, 8) ^ topBit));
    default:
        std::memcpy(column.Value.Data(), bytes, field.DataSize);
    }
}

} // namespace kartei
