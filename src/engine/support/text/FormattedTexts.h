// Converts dates, times and numbers to and from the formats of other programs' files. The engine's
// own formats are in ValueTexts.h.
//
// In a format, d, m and y stand for day, month and year, and h, m (or n), s and z for hour, minute,
// second and millisecond. Capital letters mean the same. "am/pm" means the 12-hour clock. When a
// text is read, only the order of these letters and the first separator matter. The functions throw
// EConvertError for invalid texts.
#pragma once

#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "engine/support/text/LocaleSettings.h"

#include <string>
#include <string_view>

namespace kartei {

// A two-digit year belongs to the hundred years that began yearWindow years ago or, if yearWindow
// is 0, to the current century.
inline constexpr int DefaultYearWindow = 50;
int CurrentYear();

TKarteiDateTime StrToDateWithFormat(std::string_view text, std::string_view dateFormat,
                                    int yearWindow = DefaultYearWindow);
TKarteiDateTime StrToTimeWithFormat(std::string_view text, std::string_view timeFormat);
// Expects a blank between date and time.
TKarteiDateTime StrToDateTimeWithFormat(std::string_view text, std::string_view dateFormat,
                                        std::string_view timeFormat,
                                        int yearWindow = DefaultYearWindow);

// In a format, the number of equal letters is the minimum number of digits. But yy is the last two
// digits of the year, ddd and mmm are short English names, and dddd and mmmm long ones. Text in
// quotes is copied.
std::string DateToStrWithFormat(TKarteiDateTime value, std::string_view dateFormat);
std::string TimeToStrWithFormat(TKarteiDateTime value, std::string_view timeFormat);

double StrToFloatWithDecimalChar(std::string_view text, char decimalChar);
TKarteiCurrency StrToCurrWithDecimalChar(std::string_view text, char decimalChar);
std::string FloatToStrWithDecimalChar(double value, char decimalChar);
std::string CurrToStrWithDecimalChar(TKarteiCurrency value, char decimalChar);

// Return whether the text is a date, a time or both, as people of the locale write them. If so, set
// `value`.
bool IsValidDateStr(std::string_view text, const TKarteiLocaleSettings& locale,
                    TKarteiDateTime& value);
bool IsValidTimeStr(std::string_view text, const TKarteiLocaleSettings& locale,
                    TKarteiDateTime& value);
bool IsValidDateTimeStr(std::string_view text, const TKarteiLocaleSettings& locale,
                        TKarteiDateTime& value);

} // namespace kartei
