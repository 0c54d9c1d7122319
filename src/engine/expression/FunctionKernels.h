// What the functions of expressions do with single values. NULL never gets here.
#pragma once

#include <cstdint>
#include <string_view>

namespace kartei {

// Texts. Positions count from 1; 0 is nowhere, also for empty texts.
std::string_view TrimChars(std::string_view text, char c, bool left, bool right);
int PosInBuffer(std::string_view sought, std::string_view text);
int OccursInBuffer(std::string_view sought, std::string_view text); // one behind the other

// Every occurrence, from the left; what was put in isn't searched again. The result has room for
// the length and isn't closed by a zero.
std::int64_t ReplacedLength(std::string_view search, std::string_view replacement,
                            std::string_view text);
void ReplaceInBuffer(std::string_view search, std::string_view replacement, std::string_view text,
                     char* result);

// "%" is any run of characters and "_" any one; what follows the escape character (0: none) stands
// for itself. Characters are equal where the locale says so, but letter case counts.
bool MatchLikePattern(int localeID, std::string_view value, std::string_view pattern, char escape);

// Of day numbers, as date fields hold them.
int DayOfWeekMondayFirst(std::int32_t day); // Monday is 1
int DayOfYearOf(std::int32_t day);
int WeekOfYearOf(std::int32_t day); // ISO 8601

// The years (of 365 days), days, hours, minutes, seconds or milliseconds of a time span, where the
// larger parts are taken off first.
enum TMSecsPart { mpYears, mpDays, mpHours, mpMinutes, mpSeconds, mpMSecs };
std::int64_t MSecsToPart(TMSecsPart part, std::int64_t msecs);

// To at most 20 decimals; halves are rounded away from zero. A value that is too large to have such
// decimals stays as it is.
double TruncateFloatDecimals(int decimals, double value);
double RoundFloatDecimals(int decimals, double value);

} // namespace kartei
