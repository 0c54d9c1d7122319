// How dates, times and money are written in a locale, for files of other programs and old tables.
// The engine's own texts never depend on this (ValueTexts.h).
#pragma once

#include <array>
#include <string>

namespace kartei {

// All texts are 8-bit. Date and time formats consist of d, m, y, h and s in either case; the number
// of equal letters is the number of digits. ddd and mmm are short names, dddd and mmmm long ones.
// An m after an hour means minutes, and AMPM the 12-hour clock.
struct TKarteiLocaleSettings {
    std::string CurrencyString;
    int CurrencyFormat = 0; // 0 "$1", 1 "1$", 2 "$ 1", 3 "1 $"
    int NegCurrFormat = 0;  // 0 "($1)", 1 "-$1", 5 "-1$", 8 "-1 $", 9 "-$ 1"
    int CurrencyDecimals = 2;
    std::string ThousandSeparator = ",";
    std::string DecimalSeparator = ".";
    std::string DateSeparator = "-";
    std::string ShortDateFormat = "yyyy-mm-dd";
    std::string LongDateFormat = "dddd, mmmm dd, yyyy";
    std::string TimeSeparator = ":";
    std::string TimeAMString = "AM";
    std::string TimePMString = "PM";
    std::string ShortTimeFormat = "hh:mm";
    std::string LongTimeFormat = "hh:mm:ss";
    std::array<std::string, 12> ShortMonthNames, LongMonthNames;
    std::array<std::string, 7> ShortDayNames, LongDayNames; // from Sunday on
};

// Returns a locale's settings, without the user's changes. localeID 0 gives English with ISO dates.
TKarteiLocaleSettings GetDefaultLocaleSettings(int localeID);

} // namespace kartei
