/*
 * Collects the date, time and money settings of a locale from ICU. GetDefaultLocaleSettings starts
 * with English names and the defaults of the struct, then lets ReadDateAndTimeFormats and
 * ReadNumberFormats overwrite them. ICU's texts arrive as UTF-16 through ReadICUText, which turns
 * failures into empty texts. SetUnlessEmpty ignores those and converts the others to 8 bits, so a
 * setting that ICU can't supply mostly keeps its default. ICU's patterns are not stored as they
 * are but translated to the format letters of the settings.
 */
#include "engine/support/text/LocaleSettings.h"

#include "base/Text.h"
#include "engine/support/text/ICULocale.h"

#include <unicode/localpointer.h>
#include <unicode/udat.h>
#include <unicode/unum.h>

namespace kartei {

namespace {

const std::int32_t MaxTextLength = 128;

// Returns the text of an ICU function that fills a buffer, or an empty text if it fails.
template <typename TFunction>
std::u16string ReadICUText(TFunction function) {
    char16_t text[MaxTextLength];
    UErrorCode error = U_ZERO_ERROR;
    const std::int32_t length = function(text, MaxTextLength, &error);
    // If the buffer is too small, ICU reports a failure and the length it needs. A text of exactly
    // 128 characters fits but has no terminating null, so the string is built from the length.
    return U_FAILURE(error) || length > MaxTextLength
               ? std::u16string()
               : std::u16string(text, static_cast<std::size_t>(length));
}

void SetUnlessEmpty(std::string& setting, std::u16string_view text) {
    if (!text.empty()) setting = UnicodeToAnsi(text);
}

// UDAT_NONE as one of the styles leaves out that half. The time comes before the date, as in
// udat_open, and the compiler can't notice if a caller swaps them.
std::u16string DateTimePattern(const std::string& locale, UDateFormatStyle time,
                               UDateFormatStyle date) {
    UErrorCode error = U_ZERO_ERROR;
    // The pointer closes the ICU format on every way out of the function.
    const icu::LocalUDateFormatPointer format(
        udat_open(time, date, locale.c_str(), nullptr, 0, nullptr, 0, &error));
    if (U_FAILURE(error)) return {};
    return ReadICUText([&](char16_t* text, std::int32_t size, UErrorCode* e) {
        // `false` asks for the pattern with ICU's standard letters instead of localized ones.
        // DateFormat and the search for hour letters depend on these.
        return udat_toPattern(format.getAlias(), false, text, size, e);
    });
}

bool IsPatternLetter(char16_t c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

// Converts an ICU date pattern to the format of TKarteiLocaleSettings. In ICU, E and c mean the day
// of the week, L and M the month.
std::u16string DateFormat(std::u16string_view pattern) {
    // "EEEE, d. MMMM y" becomes "dddd, d. MMMM yyyy". Runs of other characters are copied
    // unchanged.
    std::u16string format;
    for (std::size_t i = 0; i < pattern.size();) {
        const char16_t letter = pattern[i];
        const std::size_t end = std::min(pattern.find_first_not_of(letter, i), pattern.size());
        // Any number of y becomes four, so that even a pattern with "yy" gives years with four
        // digits.
        if (letter == 'y')
            format += u"yyyy";
        else if (letter == 'E' || letter == 'c')
            format += end - i < 4 ? u"ddd" : u"dddd";
        else
            format.append(end - i, letter == 'L' ? u'M' : letter);
        i = end;
    }
    return format;
}

std::u16string FindPatternSeparator(std::u16string_view pattern) {
    // Takes the first character that is not a letter: "." from "dd.MM.yy", ":" from "h:mm a".
    const auto found = std::find_if_not(pattern.begin(), pattern.end(), IsPatternLetter);
    return found == pattern.end() ? std::u16string() : std::u16string(1, *found);
}

// `first` is ICU's index for names[0]. A name that can't be read keeps its previous value.
template <std::size_t Count>
void SetNames(std::array<std::string, Count>& names, const UDateFormat* format,
              UDateFormatSymbolType type, std::int32_t first) {
    for (std::size_t i = 0; i < Count; ++i) {
        SetUnlessEmpty(
            names[i], ReadICUText([&](char16_t* text, std::int32_t size, UErrorCode* error) {
                return udat_getSymbols(format, type, first + static_cast<std::int32_t>(i), text,
                                       size, error);
            }));
    }
}

void ReadDateAndTimeFormats(TKarteiLocaleSettings& settings, const std::string& locale) {
    const std::u16string shortDate = DateTimePattern(locale, UDAT_NONE, UDAT_SHORT);
    SetUnlessEmpty(settings.ShortDateFormat, DateFormat(shortDate));
    SetUnlessEmpty(settings.DateSeparator, FindPatternSeparator(shortDate));
    SetUnlessEmpty(settings.LongDateFormat,
                   DateFormat(DateTimePattern(locale, UDAT_NONE, UDAT_FULL)));

    const std::u16string time = DateTimePattern(locale, UDAT_SHORT, UDAT_NONE);
    SetUnlessEmpty(settings.TimeSeparator, FindPatternSeparator(time));
    // In ICU patterns, h and K are hours of the 12-hour clock, H and k those of the 24-hour clock.
    const bool twelveHours = time.find_first_of(u"hK") != std::u16string::npos;
    const bool leadingZero =
        time.find(u"HH") != std::u16string::npos || time.find(u"hh") != std::u16string::npos;
    // Only the clock and the leading zero are taken from the pattern: "h:mm a" gives "h:mm AMPM"
    // and "h:mm:ss AMPM". The formats always contain ":", while the locale's own character is in
    // TimeSeparator.
    const std::string hour = leadingZero ? "hh" : "h", suffix = twelveHours ? " AMPM" : "";
    settings.ShortTimeFormat = hour + ":mm" + suffix;
    settings.LongTimeFormat = hour + ":mm:ss" + suffix;

    UErrorCode error = U_ZERO_ERROR;
    // This format is opened for its names, not for its pattern.
    const icu::LocalUDateFormatPointer format(
        udat_open(UDAT_FULL, UDAT_FULL, locale.c_str(), nullptr, 0, nullptr, 0, &error));
    if (U_FAILURE(error)) return;
    // SetNames needs an array, so the two texts are copied into one and back. Starting with the
    // current values keeps them if ICU has none.
    std::array<std::string, 2> halves = {settings.TimeAMString, settings.TimePMString};
    SetNames(halves, format.getAlias(), UDAT_AM_PMS, 0);
    settings.TimeAMString = halves[0];
    settings.TimePMString = halves[1];
    SetNames(settings.ShortMonthNames, format.getAlias(), UDAT_SHORT_MONTHS, 0);
    SetNames(settings.LongMonthNames, format.getAlias(), UDAT_MONTHS, 0);
    // ICU counts weekdays from 1 for Sunday, but months from 0.
    SetNames(settings.ShortDayNames, format.getAlias(), UDAT_SHORT_WEEKDAYS, 1);
    SetNames(settings.LongDayNames, format.getAlias(), UDAT_WEEKDAYS, 1);
}

void ReadNumberFormats(TKarteiLocaleSettings& settings, const std::string& locale) {
    UErrorCode error = U_ZERO_ERROR;
    // The currency style is needed for the pattern with the currency sign and for the currency's
    // own number of decimals, such as 0 for the yen.
    const icu::LocalUNumberFormatPointer format(
        unum_open(UNUM_CURRENCY, nullptr, 0, locale.c_str(), nullptr, &error));
    if (U_FAILURE(error)) return;
    const auto symbol = [&](UNumberFormatSymbol which) {
        return ReadICUText([&](char16_t* text, std::int32_t size, UErrorCode* e) {
            return unum_getSymbol(format.getAlias(), which, text, size, e);
        });
    };
    SetUnlessEmpty(settings.DecimalSeparator, symbol(UNUM_DECIMAL_SEPARATOR_SYMBOL));
    SetUnlessEmpty(settings.ThousandSeparator, symbol(UNUM_GROUPING_SEPARATOR_SYMBOL));
    // CurrencyString is empty by default, so the fallback is set here, before ICU's symbol can
    // replace it.
    settings.CurrencyString = "$";
    SetUnlessEmpty(settings.CurrencyString, symbol(UNUM_CURRENCY_SYMBOL));
    settings.CurrencyDecimals = unum_getAttribute(format.getAlias(), UNUM_FRACTION_DIGITS);

    // In a pattern such as "#,##0.00 ¤", finds the position of the currency sign, and whether a
    // blank separates it.
    const std::u16string pattern =
        ReadICUText([&](char16_t* text, std::int32_t size, UErrorCode* e) {
            return unum_toPattern(format.getAlias(), false, text, size, e);
        });
    // In "#,##0.00 ¤", the sign is at 9 and the first "0" at 4, so it is behind the number.
    const bool behind = pattern.find(u'\u00A4') > pattern.find(u'0');
    // Patterns often have a no-break blank here, so both kinds count.
    const bool blank = pattern.find_first_of(u" \u00A0") != std::u16string::npos;
    // Builds the codes listed in TKarteiLocaleSettings. "#,##0.00 ¤" gives 1 + 2 = 3, "1 $", and
    // for negative amounts 8, "-1 $". "¤#,##0.00" gives 0, "$1", and 1, "-$1".
    settings.CurrencyFormat = behind + 2 * blank;
    settings.NegCurrFormat = blank ? (behind ? 8 : 9) : (behind ? 5 : 1);
}

} // namespace

TKarteiLocaleSettings GetDefaultLocaleSettings(int localeID) {
    TKarteiLocaleSettings settings;
    settings.ShortMonthNames = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
    settings.LongMonthNames = {"January",   "February", "March",    "April",
                               "May",       "June",     "July",     "August",
                               "September", "October",  "November", "December"};
    // Both lists begin with Sunday, as DateToStrWithFormat uses the day number modulo 7 as their
    // index.
    settings.ShortDayNames = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
    settings.LongDayNames = {"Sunday",   "Monday", "Tuesday", "Wednesday",
                             "Thursday", "Friday", "Saturday"};
    const std::string locale = ICULocaleName(localeID);
    // Without an ICU name, the result is the English defaults with ISO dates.
    if (!locale.empty()) {
        ReadDateAndTimeFormats(settings, locale);
        ReadNumberFormats(settings, locale);
    }
    return settings;
}

} // namespace kartei
