// How dates, times and money are written in a locale. The engine's own texts never depend on it
// (see ValueTexts.h); files of others and old tables do.
#pragma once

#include <array>
#include <string>

namespace kartei {

// Texts are 8-bit. Formats consist of d, m, y, h and s in either case, each letter as often as
// digits are wanted; three or four of d and m are names. An m behind an hour is minutes, and AMPM
// asks for the 12-hour clock.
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

// The locale's own way, whatever the user of the PC has set. 0 is English with ISO dates.
TKarteiLocaleSettings GetDefaultLocaleSettings(int localeID);

} // namespace kartei
