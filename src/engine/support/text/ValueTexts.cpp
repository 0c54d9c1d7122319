#include "engine/support/text/ValueTexts.h"

#include "base/Errors.h"
#include "base/Text.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <charconv>
#include <cmath>

namespace kartei {

namespace {

const char* const NoDate = "'%s' is not a valid date";
const char* const NoTime = "'%s' is not a valid time";
const char* const NoDateTime = "'%s' is not a valid date and time";
const char* const NoFloat = "'%s' is not a valid floating point value";

const int FloatDigits = 15; // as many as a double holds for certain

std::string ZeroPadded(int value, std::size_t length) {
    std::string text = std::to_string(value);
    return text.size() < length ? text.insert(0, length - text.size(), '0') : text;
}

// Accepts only decimal digits, and numbers up to 9999.
bool TryParseDateTimePart(std::string_view text, int& value) {
    std::int64_t number;
    if (text.empty() || !IsDigitChar(text[0]) || !TryTextToInt(text, number) || number > 9999) {
        return false;
    }
    value = static_cast<int>(number);
    return true;
}

bool TryParseAnsiDate(std::string_view text, TKarteiDateTime& value) {
    const std::size_t first = text.find('-');
    const std::size_t second = text.find('-', first + 1);
    if (first == std::string_view::npos || second == std::string_view::npos) return false;
    TKarteiDate date;
    return TryParseDateTimePart(text.substr(0, first), date.Year) &&
           TryParseDateTimePart(text.substr(first + 1, second - first - 1), date.Month) &&
           TryParseDateTimePart(text.substr(second + 1), date.Day) && TryEncodeDate(date, value);
}

bool RemoveTwoLetterWord(std::string& text, const char* upperWord) {
    std::string upper = text;
    for (char& c : upper) c = c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c;
    const std::size_t pos = upper.find(upperWord);
    if (pos == std::string::npos) return false;
    text.erase(pos, 2);
    return true;
}

bool TryParseAnsiTime(std::string_view timeText, TKarteiDateTime& value) {
    std::string text(timeText);
    const bool morning = RemoveTwoLetterWord(text, "AM");
    const bool afternoon = !morning && RemoveTwoLetterWord(text, "PM");

    std::string_view rest = TrimText(text);
    if (rest.find(':') == std::string_view::npos) return false;
    TKarteiTime time = {};
    const std::string_view hour = ExtractToken(rest, ':');
    const bool hasSeconds = rest.find(':') != std::string_view::npos;
    const std::string_view minute = ExtractToken(rest, ':');
    const bool hasMSecs = hasSeconds && rest.find('.') != std::string_view::npos;
    const std::string_view second = ExtractToken(rest, '.');
    if (!TryParseDateTimePart(hour, time.Hour) || !TryParseDateTimePart(minute, time.Minute) ||
        (hasSeconds && !TryParseDateTimePart(second, time.Second)) ||
        (hasMSecs && !TryParseDateTimePart(rest, time.MSec))) {
        return false;
    }
    if (morning && time.Hour == 12) time.Hour = 0;
    if (afternoon && time.Hour != 12) time.Hour += 12;
    return TryEncodeTime(time, value);
}

bool TryParseAnsiDateTime(std::string_view text, TKarteiDateTime& value) {
    const std::size_t blank = text.find(' ');
    if (blank == std::string_view::npos) {
        return text.find(':') == std::string_view::npos ? TryParseAnsiDate(text, value)
                                                        : TryParseAnsiTime(text, value);
    }
    TKarteiDateTime date, time;
    if (!TryParseAnsiDate(text.substr(0, blank), date) ||
        !TryParseAnsiTime(text.substr(blank + 1), time)) {
        return false;
    }
    value = date + time;
    return true;
}

// A decimal number in parts: its digits without leading zeros, and how many of them are decimals.
// `Decimals` includes the exponent, so it can be negative or exceed the number of digits.
struct TDecimalText {
    bool Negative = false;
    std::string Digits;
    int Decimals = 0;
};

bool ParseDecimal(std::string_view text, TDecimalText& number) {
    text = TrimText(text);
    if (!text.empty() && (text[0] == '-' || text[0] == '+')) {
        number.Negative = text[0] == '-';
        text.remove_prefix(1);
    }
    std::string_view exponentText = text.substr(std::min(text.find_first_of("eE"), text.size()));
    text.remove_suffix(exponentText.size());
    std::int64_t exponent = 0;
    if (!exponentText.empty() &&
        (!TryTextToInt(exponentText.substr(1), exponent) || exponent < -9999 || exponent > 9999)) {
        return false;
    }

    const std::string_view whole = ExtractToken(text, '.');
    if (whole.size() + text.size() == 0) return false;
    number.Digits = std::string(whole) + std::string(text);
    if (!std::all_of(number.Digits.begin(), number.Digits.end(), IsDigitChar)) return false;
    number.Digits.erase(0, number.Digits.find_first_not_of('0'));
    number.Decimals = static_cast<int>(text.size()) - static_cast<int>(exponent);
    return true;
}

bool ParseCurrency(std::string_view text, TKarteiCurrency& value) {
    TDecimalText number;
    if (!ParseDecimal(text, number)) return false;

    // Get exactly four decimals: append zeros, or cut off the rest and round by its first digit.
    std::string& digits = number.Digits;
    const int missing = 4 - number.Decimals;
    bool roundUp = false;
    if (missing >= 0) {
        if (!digits.empty()) digits.append(static_cast<std::size_t>(missing), '0');
    } else {
        const auto cut = static_cast<std::size_t>(-missing);
        roundUp = cut <= digits.size() && digits[digits.size() - cut] >= '5';
        digits.resize(digits.size() - std::min(cut, digits.size()));
    }

    std::uint64_t units = 0;
    const char* end = digits.data() + digits.size();
    if (!digits.empty() && std::from_chars(digits.data(), end, units).ec != std::errc()) {
        return false;
    }
    units += roundUp;
    if (units > static_cast<std::uint64_t>(INT64_MAX) + number.Negative) return false;
    value = static_cast<TKarteiCurrency>(number.Negative ? 0 - units : units);
    return true;
}

} // namespace

std::string DateToAnsiStr(TKarteiDateTime value) {
    const TKarteiDate date = DecodeDate(value);
    return ZeroPadded(date.Year, 4) + "-" + ZeroPadded(date.Month, 2) + "-" +
           ZeroPadded(date.Day, 2);
}

std::string TimeToAnsiStr(TKarteiDateTime value, bool militaryTime) {
    TKarteiTime time = DecodeTime(value);
    const bool afternoon = time.Hour > 11;
    if (!militaryTime) time.Hour = time.Hour % 12 ? time.Hour % 12 : 12;

    std::string text = ZeroPadded(time.Hour, 2) + ":" + ZeroPadded(time.Minute, 2);
    if (time.Second || time.MSec) text += ":" + ZeroPadded(time.Second, 2);
    if (time.MSec) text += "." + std::to_string(time.MSec);
    if (!militaryTime) text += afternoon ? " PM" : " AM";
    return text;
}

std::string DateTimeToAnsiStr(TKarteiDateTime value, bool militaryTime) {
    return DateToAnsiStr(value) + " " + TimeToAnsiStr(value, militaryTime);
}

TKarteiDateTime AnsiStrToDate(std::string_view text) {
    TKarteiDateTime value;
    if (!TryParseAnsiDate(text, value)) RaiseConvertError(NoDate, text);
    return value;
}

TKarteiDateTime AnsiStrToTime(std::string_view text) {
    TKarteiDateTime value;
    if (!TryParseAnsiTime(text, value)) RaiseConvertError(NoTime, text);
    return value;
}

TKarteiDateTime AnsiStrToDateTime(std::string_view text) {
    TKarteiDateTime value;
    if (!TryParseAnsiDateTime(text, value)) RaiseConvertError(NoDateTime, text);
    return value;
}

std::string BooleanToAnsiStr(bool value) {
    return value ? "True" : "False";
}

bool AnsiStrToBoolean(std::string_view text) {
    if (CompareTextNoCase(text, "TRUE") == 0) return true;
    if (CompareTextNoCase(text, "FALSE") == 0) return false;
    RaiseConvertError("'%s' is not a valid boolean", text);
}

std::string ExtendedToAnsiStr(double value) {
    if (std::isnan(value)) return "NAN";
    if (std::isinf(value)) return value < 0 ? "-INF" : "INF";
    if (value == 0) return "0";

    // The text is "1.23450000000000e+04": the digits, and the power of ten of the first one.
    char text[32];
    const char* end = std::to_chars(text, std::end(text), std::abs(value),
                                    std::chars_format::scientific, FloatDigits - 1)
                          .ptr;
    const char* mark = std::find(static_cast<const char*>(text), end, 'e');
    const int power = TextToInt({mark + 1, end});
    std::string digits = text[0] + std::string(std::string_view(text + 2, mark));
    digits.erase(digits.find_last_not_of('0') + 1);

    std::string exponent;
    int whole = power + 1; // digits in front of the point
    if (whole > FloatDigits || power < -5) {
        exponent = "E" + std::to_string(power);
        whole = 1;
    }
    if (whole < 1) {
        digits.insert(0, static_cast<std::size_t>(1 - whole), '0');
        whole = 1;
    }
    const auto point = static_cast<std::size_t>(whole);
    if (digits.size() < point) digits.append(point - digits.size(), '0');
    if (digits.size() > point) digits.insert(point, ".");
    return (value < 0 ? "-" : "") + digits + exponent;
}

double AnsiStrToFloat(std::string_view text) {
    TDecimalText number;
    double value = 0;
    if (!ParseDecimal(text, number)) RaiseConvertError(NoFloat, text);
    if (number.Digits.empty()) return 0;
    const std::string exact = number.Digits + "e" + std::to_string(-number.Decimals);
    if (std::from_chars(exact.data(), exact.data() + exact.size(), value).ec != std::errc()) {
        RaiseConvertError(NoFloat, text);
    }
    return number.Negative ? -value : value;
}

std::string CurrToAnsiStr(TKarteiCurrency value) {
    const auto bits = static_cast<std::uint64_t>(value);
    const std::uint64_t units = value < 0 ? 0 - bits : bits;
    std::string decimals = ZeroPadded(static_cast<int>(units % CurrencyUnit), 4);
    decimals.erase(decimals.find_last_not_of('0') + 1);
    return (value < 0 ? "-" : "") + std::to_string(units / CurrencyUnit) +
           (decimals.empty() ? "" : "." + decimals);
}

TKarteiCurrency AnsiStrToCurr(std::string_view text) {
    TKarteiCurrency value;
    if (!ParseCurrency(text, value)) RaiseConvertError(NoFloat, text);
    return value;
}

void RaiseConvertError(std::string_view format, std::string_view text) {
    std::string message(format);
    const std::size_t place = message.find("%s");
    if (place != std::string::npos) message.replace(place, 2, text);
    throw EConvertError(AnsiToUtf8(message));
}

} // namespace kartei
