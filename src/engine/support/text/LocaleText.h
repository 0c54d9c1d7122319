// Compares 8-bit texts in the order of a table's locale, and changes their letter case.
//
// Locales have Windows' numbers (1031 is German in Germany). 0 means no locale: texts are ordered
// by their bytes. With a locale, symbols come before digits and digits before letters, and accents
// never count: "Müller" equals "Muller". Index files depend on this order, so it follows from the
// locale alone, never from the PC's settings.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

// Returns -1, 0 or 1. If `length` isn't 0, compares only the first `length` characters. Throws
// KARTEI_CANNOTLOADLDDRV if IsValidLocaleID() is false for the locale.
int CompareStringsLocale(int locale, std::string_view a, std::string_view b, bool caseInsensitive,
                         std::size_t length = 0);

// Speeds up sorting. Fills `bytes` with sort values of the text's first letters, and returns the
// number of valid bytes. If the valid bytes of two texts are equal, compare the texts with
// CompareStringsLocale().
std::size_t MakeSortPrefix(int locale, std::string_view text, std::span<std::uint8_t> bytes);

// Compares two letters in the locale's order, and distinguishes upper and lower case.
int CompareCharLocale(int locale, char a, char b);

// Compares bytes, ignoring letter case but not accents. Not for sorting texts that users see.
int CompareTextNoCase(std::string_view a, std::string_view b);

// Change the text in place. A letter whose counterpart isn't in the code page stays, as does "ß".
void UpperCaseLocale(int locale, std::span<char> text);
void LowerCaseLocale(int locale, std::span<char> text);

bool SameStringLists(int locale, const std::vector<std::string>& a,
                     const std::vector<std::string>& b);

bool IsValidLocaleID(int locale); // also true for 0

// Returns all 256 characters in the locale's order, except that the first 32 keep their positions.
// For an unknown locale, this is the order of the bytes. Searches use the last character as the
// upper end of a range of texts.
using TKarteiLocaleCharMap = std::array<std::uint8_t, 256>;
const TKarteiLocaleCharMap& CharsInLocaleOrder(int locale);

} // namespace kartei
