// The engine's own text form of dates, times, numbers and Booleans: in SQL and filters, in default
// values and in exchanged files. It is the same on every PC; the decimal point is ".".
//
// Texts are 8-bit. The functions throw EConvertError if they can't read a text.
#pragma once

#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"

#include <string>
#include <string_view>

namespace kartei {

std::string DateToAnsiStr(TKarteiDateTime value);                        // 2024-02-29
std::string TimeToAnsiStr(TKarteiDateTime value, bool militaryTime);     // 19:05:09.250, 07:05 PM
std::string DateTimeToAnsiStr(TKarteiDateTime value, bool militaryTime); // separated by a blank

TKarteiDateTime AnsiStrToDate(std::string_view text);
TKarteiDateTime AnsiStrToTime(std::string_view text);
TKarteiDateTime AnsiStrToDateTime(std::string_view text); // also reads a date or a time alone

std::string BooleanToAnsiStr(bool value); // "True" or "False"
bool AnsiStrToBoolean(std::string_view text);

std::string ExtendedToAnsiStr(double value); // up to 15 digits, 1E20 and 1E-7 with an exponent
double AnsiStrToFloat(std::string_view text);

std::string CurrToAnsiStr(TKarteiCurrency value);
TKarteiCurrency AnsiStrToCurr(std::string_view text); // rounds to ten-thousandths

// The text replaces the "%s" in the format.
[[noreturn]] void RaiseConvertError(std::string_view format, std::string_view text);

} // namespace kartei
