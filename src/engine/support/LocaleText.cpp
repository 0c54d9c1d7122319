#include "engine/support/LocaleText.h"

#include "base/Text.h"
#include "engine/support/EngineError.h"
#include "engine/support/ICULocale.h"
#include "engine/support/TextRoutines.h"

#include <unicode/localpointer.h>
#include <unicode/uchar.h>
#include <unicode/ucol.h>
#include <unicode/uloc.h>

#include <mutex>
#include <numeric>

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

const TCodePage& CurrentCodePage() {
    thread_local const TCodePage* last = nullptr;
    const int number = AnsiCodePage();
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

    const TCodePage& page = CurrentCodePage();
    const TLetters lettersA(page, a), lettersB(page, b);
    return ucol_strcoll(FindCollator(locale, caseInsensitive), lettersA.Data(), lettersA.Size(),
                        lettersB.Data(), lettersB.Size());
}

int CompareCharLocale(int locale, char a, char b) {
    return CompareStringsLocale(locale, {&a, 1}, {&b, 1}, false);
}

int CompareTextNoCase(std::string_view a, std::string_view b) {
    return CompareMapped(CurrentCodePage().Upper, a, b);
}

void UpperCaseLocale(int locale, std::span<char> text) {
    const TCodePage& page = CurrentCodePage();
    MapBytes(IsTurkic(locale) ? page.TurkicUpper : page.Upper, text);
}

void LowerCaseLocale(int locale, std::span<char> text) {
    const TCodePage& page = CurrentCodePage();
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
    static std::map<std::pair<int, int>, TKarteiLocaleCharMap> maps;
    const std::lock_guard lock(mutex);
    const auto [entry, isNew] = maps.try_emplace({locale, AnsiCodePage()});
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
