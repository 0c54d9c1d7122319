#include "engine/support/LocaleText.h"

#include "base/Text.h"
#include "engine/support/EngineError.h"
#include "engine/support/ICULocale.h"
#include "engine/support/TextRoutines.h"

#include <unicode/localpointer.h>
#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/ucoleitr.h>
#include <unicode/uloc.h>
#include <unicode/uset.h>

#include <mutex>
#include <numeric>
#include <set>

namespace kartei {

namespace {

using TByteMap = std::array<std::uint8_t, 256>;

// What the characters of one code page are, and their counterparts in the other case.
struct TCodePage {
    int Number;
    std::array<char16_t, 256> Letters;
    TByteMap Upper, Lower;
    TByteMap TurkicUpper, TurkicLower; // "i" belongs to "İ", and "ı" to "I"
};

std::uint8_t FindByte(const TCodePage& page, char16_t letter, std::uint8_t otherwise) {
    const auto found = std::find(page.Letters.begin(), page.Letters.end(), letter);
    return found == page.Letters.end() ? otherwise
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

// The 8-bit code page of a locale's language, by the low ten bits of its number.
int CodePageOfLocale(int locale) {
    static constexpr int SerbianCyrillic[] = {0x0C1A, 0x1C1A, 0x281A, 0x301A};
    if (std::count(std::begin(SerbianCyrillic), std::end(SerbianCyrillic), locale)) return 1251;
    switch (locale & 0x3FF) {
    case 0x05: // Czech, Hungarian, Polish, Romanian, Croatian and Serbian, Slovak, Albanian,
               // Slovenian
    case 0x0E:
    case 0x15:
    case 0x18:
    case 0x1A:
    case 0x1B:
    case 0x1C:
    case 0x24:
        return 1250;
    case 0x02: // Bulgarian, Russian, Ukrainian, Belarusian, Macedonian, Kazakh, Kyrgyz, Tatar,
               // Mongolian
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

// The order of an index must not change with the PC, so it goes by the table's code page and not by
// the PC's.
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

// Only base letters count, and the case level lets case count without the accents. Everything that
// a default could decide is said here.
icu::LocalUCollatorPointer OpenCollator(int locale, bool caseInsensitive) {
    const std::string name = ICULocaleName(locale);
    if (name.empty()) RaiseError(KARTEI_CANNOTLOADLDDRV);

    UErrorCode error = U_ZERO_ERROR;
    icu::LocalUCollatorPointer collator(ucol_open(name.c_str(), &error));
    UCollator* c = collator.getAlias();
    if (U_SUCCESS(error)) {
        ucol_setAttribute(c, UCOL_STRENGTH, UCOL_PRIMARY, &error);
        ucol_setAttribute(c, UCOL_CASE_LEVEL, caseInsensitive ? UCOL_OFF : UCOL_ON, &error);
        ucol_setAttribute(c, UCOL_ALTERNATE_HANDLING, UCOL_NON_IGNORABLE, &error);
        ucol_setAttribute(c, UCOL_NUMERIC_COLLATION, UCOL_OFF, &error);
        // Some would put their own script first, which the places of single letters don't know.
        const std::int32_t inUsualOrder = UCOL_REORDER_CODE_NONE;
        ucol_setReorderCodes(c, &inUsualOrder, 1, &error);
    }
    if (U_FAILURE(error)) RaiseError(KARTEI_CANNOTLOADLDDRV);
    return collator;
}

const UCollator* FindCollator(int locale, bool caseInsensitive) {
    struct TLast {
        int Locale = 0;
        const UCollator* Collator = nullptr;
    };
    thread_local TLast last[2];
    TLast& entry = last[caseInsensitive];
    if (entry.Locale == locale) return entry.Collator;

    static std::mutex mutex;
    static std::map<std::pair<int, bool>, icu::LocalUCollatorPointer> collators;
    const std::lock_guard lock(mutex);
    auto found = collators.find({locale, caseInsensitive});
    if (found == collators.end()) {
        found =
            collators
                .emplace(std::pair(locale, caseInsensitive), OpenCollator(locale, caseInsensitive))
                .first;
    }
    entry = {locale, found->second.getAlias()};
    return entry.Collator;
}

// The letters of an 8-bit text. Keys never need more than the room on the stack.
class TLetters {
public:
    TLetters(const TCodePage& page, std::string_view text)
        : FSize(static_cast<std::int32_t>(text.size())) {
        if (text.size() > FShort.size()) {
            FLong.resize(text.size());
            FData = FLong.data();
        }
        for (std::size_t i = 0; i < text.size(); ++i) {
            FData[i] = page.Letters[static_cast<std::uint8_t>(text[i])];
        }
    }
    TLetters(const TLetters&) = delete;

    const char16_t* Data() const { return FData; }
    std::int32_t Size() const { return FSize; }

private:
    std::array<char16_t, 512> FShort;
    std::u16string FLong;
    char16_t* FData = FShort.data();
    std::int32_t FSize;
};

// The places of the characters in a locale's order. Those that it can't compare one by one have 0:
// "ß" stands for two letters, and in Czech the "h" of "ch" is part of one.
struct TLetterOrder {
    int Locale = 0;
    TByteMap Places = {};

    std::uint8_t Place(std::string_view text, std::size_t i) const {
        return Places[static_cast<std::uint8_t>(text[i])];
    }
    bool IsJoined(std::string_view text, std::size_t i) const { // to the letter before it
        return i < text.size() && Place(text, i) == 0;
    }
};

std::uint16_t PlaceOf(const UCollator* collator, char16_t letter) {
    UErrorCode error = U_ZERO_ERROR;
    UCollationElements* elements = ucol_openElements(collator, &letter, 1, &error);
    std::vector<std::int32_t> places;
    for (std::int32_t e; U_SUCCESS(error) && (e = ucol_next(elements, &error)) != UCOL_NULLORDER;)
        if (const std::int32_t place = ucol_primaryOrder(e)) places.push_back(place);
    ucol_closeElements(elements);
    return places.size() == 1 ? static_cast<std::uint16_t>(places[0]) : 0;
}

void FillLetterOrder(TLetterOrder& order, const TCodePage& page, const UCollator* collator) {
    std::array<std::uint16_t, 256> places;
    for (int i = 0; i < 256; i++) places[i] = PlaceOf(collator, page.Letters[i]);
    const std::set<std::uint16_t> inOrder(places.begin(), places.end()); // 0 for "\0" is the first
    for (int i = 0; i < 256; i++)
        order.Places[i] =
            static_cast<std::uint8_t>(std::distance(inOrder.begin(), inOrder.find(places[i])));

    UErrorCode error = U_ZERO_ERROR;
    const icu::LocalUSetPointer joined(uset_openEmpty());
    ucol_getContractionsAndExpansions(collator, joined.getAlias(), nullptr, true, &error);
    if (U_FAILURE(error)) order.Places = {};
    for (std::int32_t i = 0; i < uset_getItemCount(joined.getAlias()); i++) {
        UChar32 first, last;
        char16_t letters[64];
        error = U_ZERO_ERROR;
        const int length =
            std::min(uset_getItem(joined.getAlias(), i, &first, &last, letters, 64, &error), 64);
        const auto isInPage = [&](char16_t letter) { return FindByte(page, letter, 0) != 0; };
        if (!std::all_of(letters, letters + length, isInPage)) continue;
        for (int l = 1; l < length; l++) order.Places[FindByte(page, letters[l], 0)] = 0;
    }
}

const TLetterOrder& FindLetterOrder(int locale) {
    thread_local const TLetterOrder* last = nullptr;
    if (last && last->Locale == locale) return *last;

    const UCollator* const collator = FindCollator(locale, true);
    static std::mutex mutex;
    static std::map<int, TLetterOrder> orders;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = orders.try_emplace(locale, TLetterOrder{locale});
    if (isNew) FillLetterOrder(entry->second, CodePage(CodePageOfLocale(locale)), collator);
    last = &entry->second;
    return *last;
}

// Decides most comparisons many times as fast as ICU. False: it takes ICU.
bool CompareByLetters(const TLetterOrder& order, std::string_view a, std::string_view b,
                      bool caseInsensitive, int& result) {
    const std::size_t common = std::min(a.size(), b.size());
    std::size_t i = 0;
    while (i < common && a[i] == b[i]) i++;
    for (; i < common; i++) {
        const int placeA = order.Place(a, i), placeB = order.Place(b, i);
        if (placeA == 0 || placeB == 0) return false;
        if (placeA == placeB) continue;
        if (order.IsJoined(a, i + 1) || order.IsJoined(b, i + 1)) return false;
        result = placeA < placeB ? -1 : 1;
        return true;
    }
    // One is the beginning of the other, but for accents and letter case.
    if (a.size() == b.size()) {
        result = 0;
        return caseInsensitive || a == b;
    }
    if (order.IsJoined(a, common) || order.IsJoined(b, common)) return false;
    result = a.size() < b.size() ? -1 : 1;
    return true;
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
    // ICU calls the numbers that mean "the user's own" root.
    return U_FAILURE(error) || std::string_view(name) == "root" ? "" : name;
}

int CompareStringsLocale(int locale, std::string_view a, std::string_view b, bool caseInsensitive,
                         std::size_t length) {
    if (length) {
        a = a.substr(0, length);
        b = b.substr(0, length);
    }
    if (!locale) return caseInsensitive ? CompareTextNoCase(a, b) : Sign(a <=> b);

    int result;
    if (CompareByLetters(FindLetterOrder(locale), a, b, caseInsensitive, result)) return result;
    const TCodePage& page = CodePage(CodePageOfLocale(locale));
    const TLetters lettersA(page, a), lettersB(page, b);
    return ucol_strcoll(FindCollator(locale, caseInsensitive), lettersA.Data(), lettersA.Size(),
                        lettersB.Data(), lettersB.Size());
}

std::size_t MakeSortBytes(int locale, std::string_view text, std::span<std::uint8_t> bytes) {
    const TLetterOrder& order = FindLetterOrder(locale);
    std::ranges::fill(bytes, 0);
    for (std::size_t i = 0; i < std::min(text.size(), bytes.size()); i++) {
        bytes[i] = order.Place(text, i);
        if (bytes[i] == 0 || order.IsJoined(text, i + 1)) return i;
    }
    return bytes.size();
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

const TKarteiLocaleCharMap& LocaleCharMap(int locale) {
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
