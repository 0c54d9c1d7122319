#include "engine/expression/FunctionKernels.h"

#include "engine/support/DateTime.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/PatternMatch.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace kartei {

namespace {

constexpr int MaxFloatDecimals = 20;

template <class TFunction>
void ForEachOccurrence(std::string_view sought, std::string_view text, TFunction function) {
    if (sought.empty()) return;
    for (std::size_t pos = text.find(sought); pos != std::string_view::npos;
         pos = text.find(sought, pos + sought.size())) {
        function(pos);
    }
}

// Maps each character to the first one that the locale treats as equal.
struct TEqualChars {
    int LocaleID = -1;
    std::array<char, 256> First;

    char operator[](char c) const { return First[static_cast<std::uint8_t>(c)]; }
};

const TEqualChars& EqualCharsOfLocale(int localeID) {
    thread_local TEqualChars equal;
    if (equal.LocaleID == localeID) return equal;

    const TKarteiLocaleCharMap& order = CharsInLocaleOrder(localeID);
    char first = 0;
    for (const std::uint8_t byte : order) {
        const char c = static_cast<char>(byte);
        if (byte < ' ' || !localeID || CompareCharLocale(localeID, first, c) != 0) first = c;
        equal.First[byte] = first;
    }
    equal.LocaleID = localeID;
    return equal;
}

std::int32_t FirstDayOfYear(std::int32_t day) {
    TKarteiDateTime first = 0;
    TryEncodeDate({DecodeDate(DayNumberToDateTime(day)).Year, 1, 1}, first);
    return DateTimeToDayNumber(first);
}

// Computes in long double. In double, 2.675 * 100 is exactly 267.5 and would be rounded up,
// although 2.675 is stored as a little less.
template <class TFunction>
double RoundAtDecimals(int decimals, double value, TFunction function) {
    constexpr long double end = 9223372036854775808.0L; // 2^63
    const long double scale = std::pow(10.0L, std::clamp(decimals, -300, MaxFloatDecimals));
    const long double scaled = value * scale;
    return std::abs(scaled) < end ? static_cast<double>(function(scaled) / scale) : value;
}

} // namespace

std::string_view TrimChars(std::string_view text, char c, bool left, bool right) {
    if (left) text.remove_prefix(std::min(text.find_first_not_of(c), text.size()));
    if (right) text = text.substr(0, text.find_last_not_of(c) + 1);
    return text;
}

int PosInBuffer(std::string_view sought, std::string_view text) {
    return sought.empty() ? 0 : static_cast<int>(text.find(sought) + 1);
}

int OccursInBuffer(std::string_view sought, std::string_view text) {
    int count = 0;
    ForEachOccurrence(sought, text, [&](std::size_t) { ++count; });
    return count;
}

std::int64_t ReplacedLength(std::string_view search, std::string_view replacement,
                            std::string_view text) {
    const auto size = [](std::string_view part) { return static_cast<std::int64_t>(part.size()); };
    return size(text) + OccursInBuffer(search, text) * (size(replacement) - size(search));
}

void ReplaceInBuffer(std::string_view search, std::string_view replacement, std::string_view text,
                     char* result) {
    std::size_t done = 0;
    ForEachOccurrence(search, text, [&](std::size_t pos) {
        result += text.copy(result, pos - done, done);
        result += replacement.copy(result, replacement.size());
        done = pos + search.size();
    });
    text.copy(result, text.size() - done, done);
}

bool MatchLikePattern(int localeID, std::string_view value, std::string_view pattern, char escape) {
    const TEqualChars& equal = EqualCharsOfLocale(localeID);
    return MatchPattern(value, pattern, {'%', '_', escape},
                        [&](char a, char b) { return equal[a] == equal[b]; });
}

int DayOfWeekMondayFirst(std::int32_t day) {
    return ((day - 1) % 7 + 7) % 7 + 1; // 1 January of year 1 was a Monday
}

int DayOfYearOf(std::int32_t day) {
    return day - FirstDayOfYear(day) + 1;
}

int WeekOfYearOf(std::int32_t day) {
    // A week belongs to the year of its Thursday.
    const std::int32_t thursday = day + 4 - DayOfWeekMondayFirst(day);
    return (DayOfYearOf(thursday) - 1) / 7 + 1;
}

std::int64_t MSecsToPart(TMSecsPart part, std::int64_t msecs) {
    static const std::int64_t units[] = {365 * MSecsPerDay, MSecsPerDay, 3600000, 60000, 1000, 1};
    for (int larger = 0; larger < part; ++larger) msecs %= units[larger];
    return msecs / units[part];
}

double TruncateFloatDecimals(int decimals, double value) {
    return RoundAtDecimals(decimals, value, [](long double scaled) { return std::trunc(scaled); });
}

double RoundFloatDecimals(int decimals, double value) {
    return RoundAtDecimals(decimals, value, [](long double scaled) { return std::round(scaled); });
}

} // namespace kartei
