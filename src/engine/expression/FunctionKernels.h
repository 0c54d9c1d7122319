// The functions of expressions, computed for single values that aren't NULL.
#pragma once

#include <cstdint>
#include <string_view>

namespace kartei {

// Texts. Positions count from 1. 0 means not found; an empty text is never found.
std::string_view TrimChars(std::string_view text, char c, bool left, bool right);
int PosInBuffer(std::string_view sought, std::string_view text);
int OccursInBuffer(std::string_view sought, std::string_view text); // without overlaps

// Replaces every occurrence, from the left, but never within a replacement. `result` needs room for
// ReplacedLength() bytes and gets no closing zero.
std::int64_t ReplacedLength(std::string_view search, std::string_view replacement,
                            std::string_view text);
void ReplaceInBuffer(std::string_view search, std::string_view replacement, std::string_view text,
                     char* result);

// "%" matches any run of characters, "_" any one. A character after `escape` (0: none) matches only
// itself. The locale decides which characters are equal, but letter case matters.
bool MatchLikePattern(int localeID, std::string_view value, std::string_view pattern, char escape);

// `day` is a day number, as in date fields.
int DayOfWeekMondayFirst(std::int32_t day); // Monday is 1
int DayOfYearOf(std::int32_t day);
int WeekOfYearOf(std::int32_t day); // ISO 8601

// MSecsToPart splits a time span into years (of 365 days), days, hours, minutes, seconds and
// milliseconds, and returns one of these parts.
enum TMSecsPart { mpYears, mpDays, mpHours, mpMinutes, mpSeconds, mpMSecs };
std::int64_t MSecsToPart(TMSecsPart part, std::int64_t msecs);

// `decimals` above 20 are treated as 20. Halves are rounded away from zero. A value too large for
// so many decimals is returned unchanged.
double TruncateFloatDecimals(int decimals, double value);
double RoundFloatDecimals(int decimals, double value);

} // namespace kartei
