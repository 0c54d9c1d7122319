#include "engine/support/text/LocaleText.h"

#include "base/Text.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/ICULocale.h"
#include "engine/support/text/LetterOrder.h"
#include "engine/support/text/TextRoutines.h"

#include <unicode/uchar.h>
#include <unicode/uloc.h>

#include <mutex>
#include <numeric>

namespace kartei {

namespace {

using TByteMap = std::array<std::uint8_t, 256>;

struct TCodePage {
    int Number;
    std::array<char16_t, 256> Letters;
    TByteMap Upper, Lower;
    TByteMap TurkicUpper, TurkicLower; // "i" belongs to "İ", and "ı" to "I"
};

std::uint8_t FindByte(const TCodePage& page, char16_t letter, std::uint8_t fallback) {
    const auto found = std::find(page.Letters.begin(), page.Letters.end(), letter);
    return found == page.Letters.end() ? fallback
                                       : static_cast<std::uint8_t>(found - page.Letters.begin());
}

void FillCodePage(TCodePage& page, int number) {
    page.Number = number;
    for (int i = 0; i < 256; ++i) {
        page.Letters[i] = AnsiToUnicode(std::string(1, static_cast<char>(i)), number)[0];
    }
    for (int i = 0; i < 256; ++i) {
        const char16_t letter = page.Letters[i];
        const auto byte = static_cast<std::uint8_t>(i);
        page.Upper[i] = FindByte(page, static_cast<char16_t>(u_toupper(letter)), byte);
        page.Lower[i] = FindByte(page, static_cast<char16_t>(u_tolower(letter)), byte);
    }
    page.TurkicUpper = page.Upper;
    page.TurkicLower = page.Lower;
    page.TurkicUpper['i'] = FindByte(page, u'\u0130', 'I');
    page.TurkicLower['I'] = FindByte(page, u'\u0131', 'i');
}

// Returns the 8-bit code page. The low ten bits of the locale's number are its language.
int CodePageOfLocale(int locale) {
    static constexpr int SerbianCyrillic[] = {0x0C1A, 0x1C1A, 0x281A, 0x301A};
    if (std::count(std::begin(SerbianCyrillic), std::end(SerbianCyrillic), locale)) return 1251;
    switch (locale & 0x3FF) {
    // Czech, Hungarian, Polish, Romanian, Croatian and Serbian, Slovak, Albanian, Slovenian
    case 0x05:
    case 0x0E:
    case 0x15:
    case 0x18:
    case 0x1A:
    case 0x1B:
    case 0x1C:
    case 0x24:
        return 1250;
    // Bulgarian, Russian, Ukrainian, Belarusian, Macedonian, Kazakh, Kyrgyz, Tatar, Mongolian
    case 0x02:
    case 0x19:
    case 0x22:
    case 0x23:
    case 0x2F:
    case 0x3F:
    case 0x40:
    case 0x44:
    case 0x50:
        return 1251;
    case 0x08: // Greek
        return 1253;
    case 0x1F: // Turkish, Azeri
    case 0x2C:
        return 1254;
    case 0x0D: // Hebrew
        return 1255;
    case 0x01: // Arabic, Urdu, Persian
    case 0x20:
    case 0x29:
        return 1256;
    case 0x25: // Estonian, Latvian, Lithuanian
    case 0x26:
    case 0x27:
        return 1257;
    case 0x2A: // Vietnamese
        return 1258;
    case 0x1E: // Thai
        return 874;
    default:
        return 1252;
    }
}

// Returns the letters of a code page. For an index, pass the code page of the table's locale, so
// that the order is the same on all PCs.
const TCodePage& CodePage(int number) {
    thread_local const TCodePage* last = nullptr;
    if (last && last->Number == number) return *last;

    static std::mutex mutex;
    static std::map<int, TCodePage> pages;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = pages.try_emplace(number);
    if (isNew) FillCodePage(entry->second, number);
    last = &entry->second;
    return *last;
}

const TLetterOrder& LetterOrderOf(int locale) {
    struct TLast {
        int Locale = 0;
        const TLetterOrder* Order = nullptr;
    };
    thread_local TLast last;
    if (last.Locale == locale) return *last.Order;

    if (!IsValidLocaleID(locale)) RaiseError(KARTEI_CANNOTLOADLDDRV);
    static std::mutex mutex;
    static std::map<int, TLetterOrder> orders;
    const std::lock_guard lock(mutex);
    auto found = orders.find(locale);
    if (found == orders.end()) {
        const TCodePage& page = CodePage(CodePageOfLocale(locale));
        found = orders.try_emplace(locale, locale, page.Number, page.Letters).first;
    }
    last = {locale, &found->second};
    return *last.Order;
}

int Sign(std::strong_ordering order) {
    return order < 0 ? -1 : order > 0 ? 1 : 0;
}

int CompareMapped(const TByteMap& map, std::string_view a, std::string_view b) {
    const auto byte = [&](char c) { return map[static_cast<std::uint8_t>(c)]; };
    const std::size_t common = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < common; ++i) {
        if (byte(a[i]) != byte(b[i])) return byte(a[i]) < byte(b[i]) ? -1 : 1;
    }
    return Sign(a.size() <=> b.size());
}

bool IsTurkic(int locale) {
    const int language = locale & 0x3FF;
    return language == 0x1F || language == 0x2C;
}

void MapBytes(const TByteMap& map, std::span<char> text) {
    for (char& c : text) c = static_cast<char>(map[static_cast<std::uint8_t>(c)]);
}

} // namespace

std::string ICULocaleName(int locale) {
    char name[ULOC_FULLNAME_CAPACITY] = {};
    UErrorCode error = U_ZERO_ERROR;
    uloc_getLocaleForLCID(static_cast<std::uint32_t>(locale), name, sizeof name, &error);
    // Ignore "root": ICU returns it for the locale IDs that stand for "the user's default".
    return U_FAILURE(error) || std::string_view(name) == "root" ? "" : name;
}

int CompareStringsLocale(int locale, std::string_view a, std::string_view b, bool caseInsensitive,
                         std::size_t length) {
    if (length) {
        a = a.substr(0, length);
        b = b.substr(0, length);
    }
    if (!locale) return caseInsensitive ? CompareTextNoCase(a, b) : Sign(a <=> b);

    return LetterOrderOf(locale).Compare(a, b, caseInsensitive);
}

std::size_t MakeSortPrefix(int locale, std::string_view text, std::span<std::uint8_t> bytes) {
    return LetterOrderOf(locale).MakeSortPrefix(text, bytes);
}

int CompareCharLocale(int locale, char a, char b) {
    return CompareStringsLocale(locale, {&a, 1}, {&b, 1}, false);
}

int CompareTextNoCase(std::string_view a, std::string_view b) {
    return CompareMapped(CodePage(AnsiCodePage()).Upper, a, b);
}

void UpperCaseLocale(int locale, std::span<char> text) {
    const TCodePage& page = CodePage(CodePageOfLocale(locale));
    MapBytes(IsTurkic(locale) ? page.TurkicUpper : page.Upper, text);
}

void LowerCaseLocale(int locale, std::span<char> text) {
    const TCodePage& page = CodePage(CodePageOfLocale(locale));
    MapBytes(IsTurkic(locale) ? page.TurkicLower : page.Lower, text);
}

bool SameStringLists(int locale, const std::vector<std::string>& a,
                     const std::vector<std::string>& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [&](const std::string& textA, const std::string& textB) {
                          return CompareStringsLocale(locale, textA, textB, true) == 0;
                      });
}

bool IsValidLocaleID(int locale) {
    return locale == 0 || !ICULocaleName(locale).empty();
}

const TKarteiLocaleCharMap& CharsInLocaleOrder(int locale) {
    static std::mutex mutex;
    static std::map<int, TKarteiLocaleCharMap> maps;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = maps.try_emplace(locale);
    TKarteiLocaleCharMap& map = entry->second;
    if (isNew) {
        std::iota(map.begin(), map.end(), std::uint8_t(0));
        if (!IsValidLocaleID(locale)) locale = 0;
        std::stable_sort(map.begin() + 32, map.end(), [&](std::uint8_t a, std::uint8_t b) {
            return CompareCharLocale(locale, static_cast<char>(a), static_cast<char>(b)) < 0;
        });
    }
    return map;
}

} // namespace kartei
