// Small routines over 8-bit text and raw bytes. A byte is always one character: the engine knows
// single-byte code pages only.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace kartei {

// Text without the blanks and control characters around it.
std::string_view TrimText(std::string_view text);

// Names of tables, fields, indexes, databases and users: blanks around them and the letter case
// don't count.
int CompareNames(std::string_view a, std::string_view b);
inline bool SameName(std::string_view a, std::string_view b) {
    return CompareNames(a, b) == 0;
}

// Decimal digits with an optional sign; false for anything else and for what doesn't fit.
bool TryTextToInt(std::string_view text, std::int64_t& value);
// Raise EConvertError.
std::int32_t TextToInt(std::string_view text);
std::int64_t TextToInt64(std::string_view text);

// Cuts the text before the delimiter off the front of text, or all of it where there is none.
std::string_view ExtractToken(std::string_view& text, char delimiter);

bool IsIdentStart(char c); // a letter, "_" or a character from 128 to 254
bool IsDigitChar(char c);
bool IsIdentChar(char c);
bool IsSpecialNameChar(char c); // may stand in parameter names: ! $ @
bool IsOperatorChar(char c);

// A set of 8-bit characters, as the settings of a full-text index hold it.
struct TKarteiCharSet {
    std::array<std::uint8_t, 32> Bits = {};

    bool Contains(char c) const;
    void Add(char c);
    bool operator==(const TKarteiCharSet&) const = default;
};
std::string CharSetToText(const TKarteiCharSet& set); // in ascending order, without character 0
TKarteiCharSet TextToCharSet(std::string_view text);

// Whether the whole value matches. "*" stands for any run of characters; in SQL mode it is "%",
// and "_" stands for one character. What follows the escape character (0: none) stands for itself.
bool WildcardMatch(std::string_view value, std::string_view pattern, bool sqlMode = false,
                   char escapeChar = 0, bool caseSensitive = false);

// -1, 0 or 1 by the first byte that differs, as unsigned values.
int CompareBytes(const void* a, const void* b, std::size_t count, bool reverse = false);
// Both count to 254 at most, since they are stored in a byte.
int CommonPrefixLength(const void* a, const void* b, int count);
int TrailingZeroCount(const void* last, int count); // going backwards from last

constexpr std::int64_t RoundUp(std::int64_t value, std::int64_t step) {
    return (value + step - 1) / step * step;
}

// Counts on, and from the highest number to 1: never to 0 or below.
constexpr std::int32_t NextCounter(std::int32_t value) {
    return value == INT32_MAX ? 1 : value + 1;
}

// Old table files and the server's settings hide their texts this way. Twice gives the text again.
void ScrambleBytes(void* buffer, std::size_t count, std::uint8_t key1, std::uint8_t key2);

// "{8E2C3B4A-...}" in upper case.
std::string NewGUIDText();

} // namespace kartei
