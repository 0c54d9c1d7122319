/*
 * Reads and writes dates, times and numbers by a format or decimal character that the caller
 * gives. For reading, LayoutOf reduces a format to the order of its letters, its separator and the
 * clock, and TryParseDate or TryParseTime cuts the text into pieces in that order. The StrTo
 * functions throw if this fails, while the IsValid functions use the same parsers and return
 * false. For writing, Format walks through the format and lets a callback replace runs of letters.
 * Numbers pass through the routines for texts with a point, with the decimal character swapped
 * before or afterwards.
 */
#include "engine/support/text/FormattedTexts.h"

#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

#include <algorithm>

namespace kartei {

namespace {

const std::size_t None = std::string_view::npos;

// Changes only A to Z and keeps the length, so a position in the result is also valid in the
// original text. Format and TimeToStrWithFormat rely on this.
std::string Lower(std::string_view text) {
    std::string lower(text);
    for (char& c : lower)
        if (c >= 'A' && c <= 'Z') c = static_cast<char>(c - 'A' + 'a');
    return lower;
}

// The parts of a format that matter when a text is read.
struct TLayout {
    std::string Order; // the letters d, m, y or h, m, s, z, each once
    char Separator = 0;
    bool TwelveHours = false;
};

// "dd.mm.yyyy" gives the order "dmy" and the separator ".". "hh:mm:ss am/pm" gives "hms", ":" and
// the 12-hour clock.
TLayout LayoutOf(std::string_view formatText, bool isTime) {
    const std::string format = Lower(formatText);
    const std::string_view letters = isTime ? "hmsz" : "dmy";
    TLayout layout;
    for (std::size_t i = 0; i < format.size(); i++) {
        const char c = isTime && format[i] == 'n' ? 'm' : format[i];
        if (isTime && (c == 'a' || c == 'p')) {
            // At the last character this reads the terminating null of the std::string, which is
            // allowed. It would not be for a string_view. Skipping the m after a or p keeps it
            // from counting as minutes.
            if (format[i + 1] != 'm') continue;
            layout.TwelveHours = true;
            i++;
        } else if (letters.find(c) != None) {
            // A run such as "yyyy" adds one letter, because the order already ends with it.
            if (!layout.Order.ends_with(c) && layout.Order.size() < letters.size())
                layout.Order += c;
        } else if (c != ' ' && layout.Separator == 0) {
            layout.Separator = c;
        }
    }
    return layout;
}

// The range is checked before the cast, so the number fits an int. Whether a day or an hour exists
// is left to TryEncodeDate and TryEncodeTime.
bool TryParsePart(std::string_view piece, int& part) {
    std::int64_t number = 0;
    if (!TryTextToInt(TrimText(piece), number) || number < 0 || number > 9999) return false;
    part = static_cast<int>(number);
    return true;
}

// If the current year is 2030 and the window 50, base is 1980. Then 80 becomes 1980, but 79 first
// becomes 1979, which is before base, and so 2079. With window 0, the year stays in the current
// century.
int FourDigitYear(int twoDigits, int window) {
    const int base = CurrentYear() - window;
    const int year = twoDigits + base / 100 * 100;
    return window != 0 && year < base ? year + 100 : year;
}

bool TryParseDate(std::string_view text, const TLayout& layout, int yearWindow,
                  TKarteiDateTime& value) {
    TKarteiDate date = {};
    for (const char letter : layout.Order) {
        const std::string_view piece = TrimText(ExtractToken(text, layout.Separator));
        if (!TryParsePart(piece, letter == 'd' ? date.Day : letter == 'm' ? date.Month : date.Year))
            return false;
        // The length of the piece decides, not its value: "05" gets a century, but "0005" stays
        // the year 5.
        if (letter == 'y' && piece.size() <= 2) date.Year = FourDigitYear(date.Year, yearWindow);
    }
    return TryEncodeDate(date, value);
}

bool RemoveAmPm(std::string& text, std::string_view half) {
    const std::size_t at = text.find(half);
    if (at != None) text.erase(at, half.size());
    return at != None;
}

bool TryParseTime(std::string_view timeText, const TLayout& layout, TKarteiDateTime& value) {
    std::string text = Lower(timeText);
    // "pm" is only looked for if there was no "am". Both must be gone before the text is cut into
    // numbers, and `rest` may only be taken afterwards, because erasing moves the characters that
    // it views.
    const bool isPM = layout.TwelveHours && !RemoveAmPm(text, "am") && RemoveAmPm(text, "pm");
    TKarteiTime time = {};
    std::string_view rest = text;
    for (const char letter : layout.Order) {
        // The point is the fallback for milliseconds. In "12:30:15.250", the hour and the minute
        // end at ":", but "15.250" has no ":" left, so the second ends at "." and 250 remains for
        // z.
        const char separator = rest.find(layout.Separator) != None ? layout.Separator : '.';
        int& part = letter == 'h'   ? time.Hour
                    : letter == 'm' ? time.Minute
                    : letter == 's' ? time.Second
                                    : time.MSec;
        if (!TryParsePart(ExtractToken(rest, separator), part)) return false;
    }
    // On the 12-hour clock, 12 counts as 0: 12 am becomes 0, 12 pm becomes 12 and 3 pm becomes 15.
    if (layout.TwelveHours) time.Hour = (time.Hour == 12 ? 0 : time.Hour) + (isPM ? 12 : 0);
    return TryEncodeTime(time, value);
}

} // namespace

// Reading

int CurrentYear() {
    return DecodeDate(Now()).Year;
}

TKarteiDateTime StrToDateWithFormat(std::string_view text, std::string_view dateFormat,
                                    int yearWindow) {
    TKarteiDateTime value = 0;
    if (!TryParseDate(text, LayoutOf(dateFormat, false), yearWindow, value))
        RaiseConvertError("'%s' is not a valid date", text);
    return value;
}

TKarteiDateTime StrToTimeWithFormat(std::string_view text, std::string_view timeFormat) {
    TKarteiDateTime value = 0;
    if (!TryParseTime(text, LayoutOf(timeFormat, true), value))
        RaiseConvertError("'%s' is not a valid time", text);
    return value;
}

TKarteiDateTime StrToDateTimeWithFormat(std::string_view text, std::string_view dateFormat,
                                        std::string_view timeFormat, int yearWindow) {
    std::string_view time = text;
    // Only the first blank divides the text. Later ones stay in the time, so "3:15 pm" is kept
    // together.
    const std::string_view date = ExtractToken(time, ' ');
    if (date.empty() || time.empty() || dateFormat.empty() || timeFormat.empty())
        RaiseConvertError("'%s' is not a valid date and time", text);
    const TKarteiDateTime day = StrToDateWithFormat(date, dateFormat, yearWindow);
    return day + StrToTimeWithFormat(time, timeFormat);
}

// Writing

namespace {

// The inner min keeps the unsigned subtraction from wrapping if the number is longer than
// minLength. 5 with length 2 gives "05", and 123 stays "123".
std::string Digits(int number, std::size_t minLength) {
    const std::string digits = std::to_string(number);
    return std::string(minLength - std::min(minLength, digits.size()), '0') + digits;
}

// Writes a value in a format such as "dd.mm.yyyy". For each run of equal letters ("dd"), calls
// write(text so far, position, rest of the format in lower case, length of the run). `write`
// appends a part of the value and returns how many characters of the format it has used, or 0 to
// copy one character.
template <class TWrite>
std::string Format(std::string_view format, TWrite write) {
    // Letters are recognized in the lower-case copy, but literal text is taken from the original,
    // so that its capitals survive.
    const std::string lower = Lower(format);
    std::string text;
    for (std::size_t i = 0; i < format.size();) {
        const char c = lower[i];
        const std::size_t run = std::min(lower.find_first_not_of(c, i), lower.size()) - i;
        if (c == '"' || c == '\'') {
            // Without a closing quote, the rest of the format is copied, and i ends up behind the
            // format, which ends the loop.
            const std::size_t end = std::min(format.find(c, i + 1), format.size());
            text += format.substr(i + 1, end - i - 1);
            i = end + 1;
        } else if (const std::size_t used =
                       write(text, i, std::string_view(lower).substr(i), run)) {
            // This can be more than the run: at "am/pm" the run is 1, but 5 characters are used.
            i += used;
        } else {
            text += format[i++];
        }
    }
    return text;
}

} // namespace

std::string DateToStrWithFormat(TKarteiDateTime value, std::string_view dateFormat) {
    // Read once, at the first call. Locale 0 gives English names.
    static const TKarteiLocaleSettings names = GetDefaultLocaleSettings(0);
    const TKarteiDate date = DecodeDate(value);
    // The names begin with Sunday, so this needs day numbers in which Sundays are divisible by 7.
    const auto weekDay = static_cast<unsigned>(DateTimeToDayNumber(value)) % 7;
    return Format(
        dateFormat,
        [&](std::string& text, std::size_t, std::string_view rest, std::size_t run) -> std::size_t {
            // One or two letters give the last two digits of the year, such as "07" for 2007, and
            // longer runs give four digits.
            if (rest[0] == 'y')
                text += run <= 2 ? Digits(date.Year % 100, 2) : Digits(date.Year, 4);
            else if (rest[0] != 'd' && rest[0] != 'm')
                return 0;
            else if (run <= 2)
                text += Digits(rest[0] == 'd' ? date.Day : date.Month, run);
            else if (rest[0] == 'd')
                text += (run == 3 ? names.ShortDayNames : names.LongDayNames)[weekDay];
            else
                text +=
                    (run == 3 ? names.ShortMonthNames : names.LongMonthNames).at(date.Month - 1);
            return run;
        });
}

std::string TimeToStrWithFormat(TKarteiDateTime value, std::string_view timeFormat) {
    const TKarteiTime time = DecodeTime(value);
    const bool isPM = time.Hour >= 12;
    // Maps 0 to 12, 12 to 12 and 13 to 1, because the 12-hour clock has no hour 0.
    const int hour = LayoutOf(timeFormat, true).TwelveHours ? (time.Hour + 11) % 12 + 1 : time.Hour;
    return Format(timeFormat,
                  [&](std::string& text, std::size_t at, std::string_view rest,
                      std::size_t run) -> std::size_t {
                      // Must come before the test for "am", which would match here too and leave
                      // "/pm" to be written separately. The half is copied from the format and so
                      // keeps its case: "AM/PM" gives "PM", "am/pm" gives "pm".
                      if (rest.starts_with("am/pm")) {
                          text += timeFormat.substr(at + (isPM ? 3 : 0), 2);
                          return 5;
                      }
                      // Must come before the single letters, or the m would be written as minutes.
                      if (rest.starts_with("am") || rest.starts_with("pm")) {
                          text += isPM ? "PM" : "AM";
                          return rest.starts_with("ampm") ? 4 : 2;
                      }
                      // The index in this text is also the index in `parts`, so both must have the
                      // same order. The minute is there twice, for m and n.
                      const std::size_t letter = std::string_view("hmnsz").find(rest[0]);
                      if (letter == None) return 0;
                      const int parts[] = {hour, time.Minute, time.Minute, time.Second, time.MSec};
                      // For 7, "h" gives "7", "hh" gives "07" and "zzz" gives "007".
                      text += Digits(parts[letter], run == 1 ? 1 : rest[0] == 'z' ? 3 : 2);
                      return run;
                  });
}

// Numbers

// Replaces the decimal character by ".". Throws if the text has a "." that may separate thousands:
// "1.250" must not become 1.25.
static std::string WithPoint(std::string_view text, char decimalChar) {
    // This has to be checked before the replacement, after which the two kinds of points could not
    // be told apart.
    if (decimalChar != '.' && text.find('.') != None)
        RaiseConvertError("'%s' is not a valid floating point value", text);
    std::string number(text);
    std::ranges::replace(number, decimalChar, '.');
    return number;
}

// Replaces every point, so the number must not contain points that separate thousands.
static std::string WithDecimalChar(std::string number, char decimalChar) {
    std::ranges::replace(number, '.', decimalChar);
    return number;
}

double StrToFloatWithDecimalChar(std::string_view text, char decimalChar) {
    return AnsiStrToFloat(WithPoint(text, decimalChar));
}

TKarteiCurrency StrToCurrWithDecimalChar(std::string_view text, char decimalChar) {
    return AnsiStrToCurr(WithPoint(text, decimalChar));
}

std::string FloatToStrWithDecimalChar(double value, char decimalChar) {
    return WithDecimalChar(ExtendedToAnsiStr(value), decimalChar);
}

std::string CurrToStrWithDecimalChar(TKarteiCurrency value, char decimalChar) {
    return WithDecimalChar(CurrToAnsiStr(value), decimalChar);
}

// Texts as people of a locale write them

bool IsValidDateStr(std::string_view text, const TKarteiLocaleSettings& locale,
                    TKarteiDateTime& value) {
    const TLayout layout = LayoutOf(locale.ShortDateFormat, false);
    // TryParseDate takes one piece for each letter of the order and doesn't look at what follows,
    // so a text with more separators is refused here.
    return std::ranges::count(text, layout.Separator) <= 2 &&
           TryParseDate(text, layout, DefaultYearWindow, value);
}

// Accepts times without seconds or minutes, and both the 12-hour and the 24-hour clock.
bool IsValidTimeStr(std::string_view text, const TKarteiLocaleSettings& locale,
                    TKarteiDateTime& value) {
    const char separator = locale.TimeSeparator[0];
    // The number of parts shortens the order: "14:30" has two parts and is read as "hm", "14" as
    // "h".
    const auto parts = std::ranges::count(text, separator) + 1;
    // TryParseTime falls back to "." if it finds no separator. Without this test, "14.30" would
    // pass as 14 hours in a locale that uses ":".
    if (parts > 3 || (separator != '.' && text.find('.') != None)) return false;
    // The clock is chosen by the text, not by the locale: an m can only come from "am" or "pm". So
    // "3:15 pm" and "15:15" give the same time.
    const TLayout layout = {std::string("hms").substr(0, static_cast<std::size_t>(parts)),
                            separator, Lower(text).find('m') != None};
    return TryParseTime(text, layout, value);
}

bool IsValidDateTimeStr(std::string_view text, const TKarteiLocaleSettings& locale,
                        TKarteiDateTime& value) {
    // Blanks at the front must go first, because the next blank is taken as the end of the date.
    text = TrimText(text);
    TKarteiDateTime date = 0;
    TKarteiDateTime time = 0;
    // ExtractToken shortens `text` to the time before the second condition reads it, so the two
    // can't change places. `value` is only set once both are valid.
    if (!IsValidDateStr(ExtractToken(text, ' '), locale, date) ||
        !IsValidTimeStr(text, locale, time))
        return false;
    value = date + time;
    return true;
}

} // namespace kartei
