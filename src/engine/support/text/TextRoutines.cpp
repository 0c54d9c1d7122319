#include "engine/support/text/TextRoutines.h"

#include "engine/support/text/LocaleText.h"
#include "engine/support/text/PatternMatch.h"
#include "engine/support/text/ValueTexts.h"

#include <charconv>
#include <random>

namespace kartei {

namespace {

bool IsBetween(char c, int first, int last) {
    const auto byte = static_cast<std::uint8_t>(c);
    return byte >= first && byte <= last;
}

const int MaxByteCount = 254;

} // namespace

std::string_view TrimText(std::string_view text) {
    while (!text.empty() && IsBetween(text.front(), 0, ' ')) text.remove_prefix(1);
    while (!text.empty() && IsBetween(text.back(), 0, ' ')) text.remove_suffix(1);
    return text;
}

int CompareNames(std::string_view a, std::string_view b) {
    return CompareTextNoCase(TrimText(a), TrimText(b));
}

bool TryTextToInt(std::string_view text, std::int64_t& value) {
    // Skip a "+", which from_chars doesn't accept.
    if (text.size() > 1 && text[0] == '+' && IsDigitChar(text[1])) text.remove_prefix(1);
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value);
    return error == std::errc() && stop == end;
}

std::int64_t TextToInt64(std::string_view text) {
    std::int64_t value;
    if (!TryTextToInt(text, value)) RaiseConvertError("'%s' is not a valid integer value", text);
    return value;
}

std::int32_t TextToInt(std::string_view text) {
    const std::int64_t value = TextToInt64(text);
    if (value < INT32_MIN || value > INT32_MAX) {
        RaiseConvertError("'%s' is not a valid integer value", text);
    }
    return static_cast<std::int32_t>(value);
}

std::string_view ExtractToken(std::string_view& text, char delimiter) {
    const std::size_t end = std::min(text.find(delimiter), text.size());
    const std::string_view token = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return token;
}

bool IsIdentStart(char c) {
    return IsBetween(c, 'A', 'Z') || c == '_' || IsBetween(c, 'a', 'z') || IsBetween(c, 128, 254);
}

bool IsDigitChar(char c) {
    return IsBetween(c, '0', '9');
}

bool IsIdentChar(char c) {
    return IsIdentStart(c) || IsDigitChar(c);
}

bool IsSpecialNameChar(char c) {
    return c == '!' || c == '$' || c == '@';
}

bool IsOperatorChar(char c) {
    return IsBetween(c, '*', '/') || IsBetween(c, ':', '>') || c == '\\' || c == '`';
}

bool TKarteiCharSet::Contains(char c) const {
    const auto byte = static_cast<std::uint8_t>(c);
    return Bits[byte / 8] >> byte % 8 & 1;
}

void TKarteiCharSet::Add(char c) {
    const auto byte = static_cast<std::uint8_t>(c);
    Bits[byte / 8] |= static_cast<std::uint8_t>(1 << byte % 8);
}

std::string CharSetToText(const TKarteiCharSet& set) {
    std::string text;
    for (int i = 1; i < 256; ++i) {
        if (set.Contains(static_cast<char>(i))) text += static_cast<char>(i);
    }
    return text;
}

TKarteiCharSet TextToCharSet(std::string_view text) {
    TKarteiCharSet set;
    for (const char c : text) set.Add(c);
    return set;
}

bool WildcardMatch(std::string_view value, std::string_view pattern, bool sqlMode, char escapeChar,
                   bool caseSensitive) {
    const TKarteiWildcards wildcards =
        sqlMode ? TKarteiWildcards{'%', '_', escapeChar} : TKarteiWildcards{'*', 0, escapeChar};
    return MatchPattern(value, pattern, wildcards, [&](char a, char b) {
        return a == b || (!caseSensitive && CompareTextNoCase({&a, 1}, {&b, 1}) == 0);
    });
}

int CompareBytes(const void* a, const void* b, std::size_t count, bool reverse) {
    const int order = std::memcmp(a, b, count);
    const int sign = order < 0 ? -1 : order > 0 ? 1 : 0;
    return reverse ? -sign : sign;
}

int CommonPrefixLength(const void* a, const void* b, int count) {
    const auto* bytesA = static_cast<const char*>(a);
    count = std::min(count, MaxByteCount);
    return static_cast<int>(
        std::mismatch(bytesA, bytesA + count, static_cast<const char*>(b)).first - bytesA);
}

int TrailingZeroCount(const void* last, int count) {
    const auto* byte = static_cast<const char*>(last);
    count = std::min(count, MaxByteCount);
    int zeros = 0;
    while (zeros < count && byte[-zeros] == 0) ++zeros;
    return zeros;
}

void ScrambleBytes(void* buffer, std::size_t count, std::uint8_t key1, std::uint8_t key2) {
    auto* bytes = static_cast<std::uint8_t*>(buffer);
    for (std::size_t i = 0; i < count; ++i) bytes[i] ^= key2-- ^ key1++;
}

std::string NewGUIDText() {
    std::random_device random; // unpredictable, since GUIDs are also the keys of server sessions
    std::string text = "{xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx}"; // 4: version of random GUIDs
    for (char& c : text) {
        const unsigned digit = random() & 15;
        if (c == 'x') c = "0123456789ABCDEF"[digit];
        if (c == 'y') c = "89AB"[digit & 3];
    }
    return text;
}

} // namespace kartei
