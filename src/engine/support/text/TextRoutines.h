// Routines for 8-bit text and raw bytes. A byte is always one character.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace kartei {

// Returns the text without leading and trailing blanks and control characters.
std::string_view TrimText(std::string_view text);

// Compares names of tables, fields, indexes, databases or users, ignoring letter case and
// surrounding blanks.
int CompareNames(std::string_view a, std::string_view b);
inline bool SameName(std::string_view a, std::string_view b) {
    return CompareNames(a, b) == 0;
}

// Reads decimal digits with an optional sign. Returns false for other texts and too large numbers.
bool TryTextToInt(std::string_view text, std::int64_t& value);
// Throw EConvertError if the text isn't a number of this type.
std::int32_t TextToInt(std::string_view text);
std::int64_t TextToInt64(std::string_view text);

// Removes and returns the text before the first delimiter, or the whole text if there is none. Also
// removes the delimiter.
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

// Returns whether the whole value matches the pattern, in which "*" stands for any number of
// characters. In SQL mode, "%" stands for any number of characters and "_" for one. The character
// after escapeChar stands for itself, unless escapeChar is 0.
bool WildcardMatch(std::string_view value, std::string_view pattern, bool sqlMode = false,
                   char escapeChar = 0, bool caseSensitive = false);

// Returns -1, 0 or 1 by the first byte that differs (unsigned). `reverse` swaps -1 and 1.
int CompareBytes(const void* a, const void* b, std::size_t count, bool reverse = false);
// Return 254 at most, the highest count in an index file.
int CommonPrefixLength(const void* a, const void* b, int count);
int TrailingZeroCount(const void* last, int count); // going backwards from last

constexpr std::int64_t RoundUp(std::int64_t value, std::int64_t step) {
    return (value + step - 1) / step * step;
}

// After the highest number comes 1: a counter is never 0 or negative.
constexpr std::int32_t NextCounter(std::int32_t value) {
    return value == INT32_MAX ? 1 : value + 1;
}

// Obfuscates texts in old table files and in the server's settings. A second call restores the
// text.
void ScrambleBytes(void* buffer, std::size_t count, std::uint8_t key1, std::uint8_t key2);

// Returns for example "{8E2C3B4A-...}".
std::string NewGUIDText();

} // namespace kartei
