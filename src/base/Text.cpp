#include "base/Text.h"

#include "base/SystemCalls.h"
#include "base/TextTables.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <iterator>

using namespace text_tables;

namespace {

const int StandardCodePage = 1252;
const char16_t Unreadable = 0xFFFD;

struct Place {
    char16_t Letter;
    char Byte;

    constexpr bool operator<(const Place& other) const { return Letter < other.Letter; }
};

// The bytes 0x80 to 0xFF of each code page, sorted by letter.
using Places = std::array<Place, 128>;
constexpr auto AllPlaces = [] {
    std::array<Places, std::size(CodePages)> all{};
    for (std::size_t page = 0; page < all.size(); ++page) {
        for (int i = 0; i < 128; ++i) {
            all[page][i] = {CodePages[page].Upper[i], static_cast<char>(0x80 + i)};
        }
        std::sort(all[page].begin(), all[page].end());
    }
    return all;
}();

int InitialCodePage() {
    const int codePage = SystemCodePage();
    return IsAnsiCodePage(codePage) ? codePage : StandardCodePage;
}

std::atomic<int> currentCodePage = InitialCodePage();

std::size_t CodePageIndex(int codePage) {
    if (!IsAnsiCodePage(codePage)) codePage = StandardCodePage;
    return codePage == 874 ? 0 : codePage - 1250 + 1;
}

const Place* FindInCodePage(const Places& places, char16_t letter) {
    const auto found = std::lower_bound(places.begin(), places.end(), Place{letter, 0});
    return found != places.end() && found->Letter == letter ? &*found : nullptr;
}

bool IsCombiningMark(char16_t c) {
    return c >= 0x0300 && c <= 0x036F;
}

// Returns the combined letter, or 0 if there is none. Searches the whole table, since combining
// marks are rare.
char16_t Compose(char16_t letter, char16_t mark) {
    for (const Composition& made : Compositions) {
        if (made.First == letter && made.Second == mark) return made.Letter;
    }
    return 0;
}

void AppendAnsi(std::string& result, const Places& places, char16_t c) {
    if (c < 0x80) {
        result += static_cast<char>(c);
    } else if (const Place* place = FindInCodePage(places, c)) {
        result += place->Byte;
    } else {
        const auto made = std::lower_bound(
            std::begin(Compositions), std::end(Compositions), c,
            [](const Composition& a, char16_t letter) { return a.Letter < letter; });
        if (made == std::end(Compositions) || made->Letter != c) return;
        AppendAnsi(result, places, made->First);
        if (made->Second) AppendAnsi(result, places, made->Second);
    }
}

// --- Other scripts ---

const Transcription* FindTranscription(char16_t c) {
    if (c < 0x0370 || c > 0x04FF) return nullptr;
    const auto found = std::find_if(
        std::begin(Transcriptions), std::end(Transcriptions),
        [c](const Transcription& letter) { return letter.Small == c || letter.Capital == c; });
    return found == std::end(Transcriptions) ? nullptr : found;
}

bool IsCapital(char16_t c) {
    const Transcription* const letter = FindTranscription(c);
    return (c >= u'A' && c <= u'Z') || (letter && letter->Capital == c);
}

char16_t SmallNonLatinLetterOrZero(char16_t c) {
    const Transcription* const letter = FindTranscription(c);
    return letter ? letter->Small : 0;
}

// Returns the Latin form of a Greek letter that makes one sound with a neighbour, such as υ in
// "ου". Returns nullptr if the letter has its usual form.
const char* LatinOfGreekCluster(char16_t previous, char16_t letter, char16_t following) {
    const auto isOneOf = [](char16_t c, std::u16string_view letters) {
        return letters.find(c) != letters.npos;
    };
    const char16_t next = SmallNonLatinLetterOrZero(following);
    switch (letter) {
    case u'υ':
    case u'ύ':
        if (SmallNonLatinLetterOrZero(previous) == u'ο') return "u";
        if (!isOneOf(SmallNonLatinLetterOrZero(previous), u"αεη")) return nullptr;
        return next == 0 || isOneOf(next, u"θκξπσςτφχψ") ? "f" : "v";
    case u'γ':
        return isOneOf(next, u"γξχ") ? "n" : nullptr;
    case u'μ':
        return next == u'π' && SmallNonLatinLetterOrZero(previous) == 0 ? "b" : nullptr;
    default:
        return nullptr;
    }
}

// Appends the Latin form of a letter: "Zh" for "Ж", or "ZH" among capitals. Returns how many
// letters of `text` it replaces.
std::size_t AppendTranscribed(std::string& result, std::u16string_view text, std::size_t pos,
                              const Transcription& letter) {
    const char16_t before = pos > 0 ? text[pos - 1] : 0;
    const char16_t behind = pos + 1 < text.size() ? text[pos + 1] : 0;
    const char* const sound = LatinOfGreekCluster(before, letter.Small, behind);
    std::string latin = sound ? sound : letter.Latin;
    const bool isCapital = letter.Capital == text[pos];
    const bool isLast = SmallNonLatinLetterOrZero(behind) == 0;
    const bool isAmongCapitals = isCapital && IsCapital(isLast ? before : behind);
    for (std::size_t i = 0; i < latin.size(); ++i) {
        if (isAmongCapitals || (isCapital && i == 0)) latin[i] -= 'a' - 'A';
    }
    result += latin;
    return letter.Small == u'μ' && sound ? 2 : 1;
}

// Returns the code point at `pos`, and moves `pos` behind it. For an ill-formed sequence, returns
// U+FFFD and skips the bytes that could have begun a valid one.
char32_t DecodeNextUtf8Char(std::string_view text, std::size_t& pos) {
    const auto lead = static_cast<unsigned char>(text[pos++]);
    if (lead < 0x80) return lead;
    if (lead < 0xC2 || lead > 0xF4) return Unreadable;

    const int following = lead < 0xE0 ? 1 : lead < 0xF0 ? 2 : 3;
    char32_t code = lead & (0x3F >> following);
    // The narrower bounds of the first byte behind the lead byte exclude overlong forms and
    // surrogates.
    unsigned low = lead == 0xE0 ? 0xA0 : lead == 0xF0 ? 0x90 : 0x80;
    unsigned high = lead == 0xED ? 0x9F : lead == 0xF4 ? 0x8F : 0xBF;
    for (int i = 0; i < following; ++i) {
        const unsigned next = pos < text.size() ? static_cast<unsigned char>(text[pos]) : 0;
        if (next < low || next > high) return Unreadable;
        code = code << 6 | (next & 0x3F);
        ++pos;
        low = 0x80;
        high = 0xBF;
    }
    return code;
}

} // namespace

int AnsiCodePage() {
    return currentCodePage.load(std::memory_order_relaxed);
}

void SetAnsiCodePage(int codePage) {
    currentCodePage = IsAnsiCodePage(codePage) ? codePage : StandardCodePage;
}

bool IsAnsiCodePage(int codePage) {
    return codePage == 874 || (codePage >= 1250 && codePage <= 1258);
}

std::u16string AnsiToUnicode(std::string_view text, int codePage) {
    const char16_t* upper = CodePages[CodePageIndex(codePage)].Upper;
    std::u16string result(text.size(), u'\0');
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto byte = static_cast<unsigned char>(text[i]);
        result[i] = byte < 0x80 ? byte : upper[byte - 0x80];
    }
    return result;
}

std::string UnicodeToAnsi(std::u16string_view text, int codePage) {
    const Places& places = AllPlaces[CodePageIndex(codePage)];
    std::string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size(); ++i) {
        char16_t c = text[i];
        while (i + 1 < text.size() && IsCombiningMark(text[i + 1])) {
            const char16_t composed = Compose(c, text[i + 1]);
            if (!composed) break;
            c = composed;
            ++i;
        }
        const Transcription* const letter = FindTranscription(c);
        if (letter && !FindInCodePage(places, c)) {
            i += AppendTranscribed(result, text, i, *letter) - 1;
        } else {
            AppendAnsi(result, places, c);
        }
    }
    return result;
}

bool FitsAnsi(std::u16string_view text, int codePage) {
    const Places& places = AllPlaces[CodePageIndex(codePage)];
    return std::all_of(text.begin(), text.end(),
                       [&](char16_t c) { return c < 0x80 || FindInCodePage(places, c); });
}

std::u16string Utf8ToUnicode(std::string_view text) {
    std::u16string result;
    result.reserve(text.size());
    for (std::size_t pos = 0; pos < text.size();) {
        const char32_t code = DecodeNextUtf8Char(text, pos);
        if (code < 0x10000) {
            result += static_cast<char16_t>(code);
        } else {
            result += static_cast<char16_t>(0xD7C0 + (code >> 10));
            result += static_cast<char16_t>(0xDC00 + (code & 0x3FF));
        }
    }
    return result;
}

std::string UnicodeToUtf8(std::u16string_view text) {
    std::string result;
    result.reserve(text.size());
    const auto append = [&](char32_t bits) { result += static_cast<char>(bits); };
    const auto following = [&](char32_t code) { append(0x80 | (code & 0x3F)); };
    for (std::size_t i = 0; i < text.size(); ++i) {
        char32_t code = text[i];
        if (code >= 0xD800 && code <= 0xDFFF) {
            const char16_t next = i + 1 < text.size() ? text[i + 1] : 0;
            const bool pair = code < 0xDC00 && next >= 0xDC00 && next <= 0xDFFF;
            code = pair ? 0x10000 + ((code - 0xD800) << 10) + (next - 0xDC00) : Unreadable;
            if (pair) ++i;
        }
        if (code < 0x80) {
            append(code);
        } else if (code < 0x800) {
            append(0xC0 | code >> 6);
            following(code);
        } else if (code < 0x10000) {
            append(0xE0 | code >> 12);
            following(code >> 6);
            following(code);
        } else {
            append(0xF0 | code >> 18);
            following(code >> 12);
            following(code >> 6);
            following(code);
        }
    }
    return result;
}
