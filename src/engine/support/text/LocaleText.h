// How 8-bit texts compare and change case by a table's locale.
//
// Locales bear the Windows numbers (1031 is German in Germany). 0 is no locale: plain byte order.
// With a locale, symbols come before digits and digits before letters; accents never count, so
// "Müller" equals "Muller". The order is stored in index files: it depends on the locale alone,
// which also says what letters the bytes are, and never on the PC's settings.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

// -1, 0 or 1. With a length only that many leading characters count. A locale that
// IsValidLocaleID refuses raises KARTEI_CANNOTLOADLDDRV.
int CompareStringsLocale(int locale, std::string_view a, std::string_view b, bool caseInsensitive,
                         std::size_t length = 0);

// For sorting many texts: fills the room with bytes that have the texts' order. It is true where
// those of two texts differ within the length of both, which is the result.
std::size_t MakeSortBytes(int locale, std::string_view text, std::span<std::uint8_t> bytes);

// Case counts.
int CompareCharLocale(int locale, char a, char b);

// For names, not for sorting what people read: accents count, letter case doesn't.
int CompareTextNoCase(std::string_view a, std::string_view b);

// In place, byte by byte: a letter whose counterpart the code page lacks stays, as does "ß".
void UpperCaseLocale(int locale, std::span<char> text);
void LowerCaseLocale(int locale, std::span<char> text);

bool SameStringLists(int locale, const std::vector<std::string>& a,
                     const std::vector<std::string>& b);

bool IsValidLocaleID(int locale); // also true for 0

// All characters in the locale's order from position 32 on; the first 32 stand for themselves.
// Ranges take their lowest and highest character from it. An unknown locale has plain byte order.
using TKarteiLocaleCharMap = std::array<std::uint8_t, 256>;
const TKarteiLocaleCharMap& LocaleCharMap(int locale);

} // namespace kartei
