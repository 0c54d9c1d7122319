// Dates, times and numbers in the forms that the files of others have. The engine's own are in
// ValueTexts.h.
//
// In a format d, m and y stand for day, month and year, and h, m (or n), s and z for hour, minute,
// second and millisecond, in either case; "am/pm" asks for the 12-hour clock. Reading takes from it
// only the order of these and the first sign between them. What can't be read raises EConvertError.
#pragma once

#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "engine/support/text/LocaleSettings.h"

#include <string>
#include <string_view>

namespace kartei {

// A year of two digits lies in the hundred years that began so many years ago; with 0 in this
// century.
inline constexpr int UsualYearWindow = 50;
int CurrentYear();

TKarteiDateTime StrToDateWithFormat(std::string_view text, std::string_view dateFormat,
                                    int yearWindow = UsualYearWindow);
TKarteiDateTime StrToTimeWithFormat(std::string_view text, std::string_view timeFormat);
TKarteiDateTime StrToDateTimeWithFormat(std::string_view text, std::string_view dateFormat,
                                        std::string_view timeFormat, // a blank between the two
                                        int yearWindow = UsualYearWindow);

// A letter stands as often as digits are wanted at least; yy is the end of the year, three or four
// of d and m are English names. What stands in quotes is written as it is.
std::string DateToStrWithFormat(TKarteiDateTime value, std::string_view dateFormat);
std::string TimeToStrWithFormat(TKarteiDateTime value, std::string_view timeFormat);

double StrToFloatWithDecimalChar(std::string_view text, char decimalChar);
TKarteiCurrency StrToCurrWithDecimalChar(std::string_view text, char decimalChar);
std::string FloatToStrWithDecimalChar(double value, char decimalChar);
std::string CurrToStrWithDecimalChar(TKarteiCurrency value, char decimalChar);

// Whether people of the locale write a date, a time, or both so; then value is what it means.
bool IsValidDateStr(std::string_view text, const TKarteiLocaleSettings& locale,
                    TKarteiDateTime& value);
bool IsValidTimeStr(std::string_view text, const TKarteiLocaleSettings& locale,
                    TKarteiDateTime& value);
bool IsValidDateTimeStr(std::string_view text, const TKarteiLocaleSettings& locale,
                        TKarteiDateTime& value);

} // namespace kartei
