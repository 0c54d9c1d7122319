/*
 * Checks the conversions between values and their texts, and between currency, BCD and scaled
 * integers. Most tests go both ways, from text to value and back, so that a value survives being
 * written and read; the rejected texts show how strict the parsers are. Dates are doubles that
 * count days from 1899-12-30 with the time as a fraction, and currency is a 64-bit integer in
 * units of 1/10000.
 */
#include "engine/support/text/ValueTexts.h"

#include "base/Errors.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace kartei;

namespace {

TKarteiDateTime At(const char* text) {
    return AnsiStrToDateTime(text);
}

// Returns the message of the conversion error, or an empty text if the function accepts the input.
// Other exceptions pass through and fail the test.
template <typename TFunction>
std::string ErrorOf(TFunction function, const char* text) {
    try {
        function(text);
    } catch (const EConvertError& e) {
        return e.what();
    }
    return "";
}

// Builds a record from its leading digit bytes; the remaining bytes are zero. The caller must not
// give more pairs than Digits has room for.
TKarteiBcd Bcd(int precision, int places, std::initializer_list<int> pairs) {
    TKarteiBcd bcd = {static_cast<std::uint8_t>(precision), static_cast<std::uint8_t>(places), {}};
    std::copy(pairs.begin(), pairs.end(), bcd.Digits);
    return bcd;
}

} // namespace

TEST(ValueTexts, Dates) {
    EXPECT_EQ(AnsiStrToDate("1899-12-30"), 0);
    EXPECT_EQ(AnsiStrToDate("2024-02-29"), 45351);
    // 1899-12-29 is day -1, so the calendar arithmetic has to work on both sides of zero.
    for (const char* text : {"0001-01-01", "1899-12-29", "2024-02-29", "9999-12-31"}) {
        EXPECT_EQ(DateToAnsiStr(AnsiStrToDate(text)), text);
    }
    // Each field needs its full width and hyphens as separators, and the day must exist: 2023 has
    // no 29 February. The message quotes the text unchanged, even when it is empty.
    for (const char* text : {"2023-02-29", "2024/02/29", "2024-02", "", "2024- 2-29", "-1-1-1",
                             "99999999999-1-1", "2024-13-01", "10000-01-01"}) {
        EXPECT_EQ(ErrorOf(AnsiStrToDate, text), "'" + std::string(text) + "' is not a valid date");
    }
}

TEST(ValueTexts, Times) {
    // Twelve o'clock is the special case: 12:30 AM is 00:30, while 12:30 PM stays 12:30. Seconds
    // and milliseconds are written only if the value has them.
    struct {
        const char* Text;
        const char* Military;
        const char* TwelveHours;
    } const cases[] = {
        {"07:05", "07:05", "07:05 AM"},
        {"19:05:09", "19:05:09", "07:05:09 PM"},
        {"19:05:09.250", "19:05:09.250", "07:05:09.250 PM"},
        {"10:00:00.5", "10:00:00.5", "10:00:00.5 AM"}, // .5 means 5 milliseconds
        {"12:30 PM", "12:30", "12:30 PM"},
        {"12:30 AM", "00:30", "12:30 AM"},
        {"1:05pm", "13:05", "01:05 PM"},
        {"0:00", "00:00", "12:00 AM"},
    };
    for (const auto& c : cases) {
        const TKarteiDateTime value = AnsiStrToTime(c.Text);
        EXPECT_EQ(TimeToAnsiStr(value, true), c.Military);
        EXPECT_EQ(TimeToAnsiStr(value, false), c.TwelveHours);
    }
    // Hours with AM or PM end at 12 and milliseconds at 999. The hour 2147483647 must be refused
    // before 12 is added for PM, since the sum would overflow an int.
    for (const char* text : {"24:00", "10:60", "10", "10:", "10:00:", "10:00:00.", "13:00 PM",
                             "-1:00", "10:00:00.1000", "2147483647:00 PM"}) {
        EXPECT_EQ(ErrorOf(AnsiStrToTime, text), "'" + std::string(text) + "' is not a valid time");
    }
}

TEST(ValueTexts, DatesWithTimes) {
    for (const char* text : {"2024-01-31 23:59:59.999", "1899-12-30 06:00", "1850-03-01 06:00"}) {
        EXPECT_EQ(DateTimeToAnsiStr(At(text), true), text);
    }
    EXPECT_EQ(At("23:59"), AnsiStrToTime("23:59"));
    EXPECT_EQ(At("2024-01-31"), AnsiStrToDate("2024-01-31"));
    EXPECT_EQ(ErrorOf(AnsiStrToDateTime, "2024-01-31 25:00"),
              "'2024-01-31 25:00' is not a valid date and time");

    // A time just before midnight is rounded to midnight, and the date to the next day.
    EXPECT_EQ(DateTimeToAnsiStr(At("2024-01-31") + 0.9999999999, true), "2024-02-01 00:00");
}

TEST(ValueTexts, RecordsHoldDayNumbersAndMilliseconds) {
    // Day numbers count from 0001-01-01 as day 1, unlike the date values, whose day 0 is in 1899.
    EXPECT_EQ(DateTimeToDayNumber(At("0001-01-01")), 1);
    // One second is 1000 milliseconds, and the ".5" adds 5, not 500.
    EXPECT_EQ(DateTimeToMSecsOfDay(At("2024-01-31 00:00:01.5")), 1005);
    for (const char* text : {"2024-01-31 23:59:59.999", "1850-03-01 06:00"}) {
        const TKarteiDateTime value = At(text);
        EXPECT_EQ(DateTimeToAnsiStr(TimestampToDateTime(DateTimeToTimestamp(value)), true), text);
        // Before 1899-12-30 the time is still added forwards: 06:00 on day -1 is -0.75, and its
        // floor is -1 again. Cutting towards zero would give the wrong day.
        EXPECT_EQ(DayNumberToDateTime(DateTimeToDayNumber(value)), std::floor(value));
    }
}

TEST(ValueTexts, DamagedDatesStayBetweenYear0And9999) {
    // None of these values fits an integer, and converting such a double directly is undefined in
    // C++, so the range has to be limited first.
    for (const double value : {std::numeric_limits<double>::quiet_NaN(), -1e300, 1e300}) {
        const TKarteiDate date = DecodeDate(value);
        EXPECT_TRUE(date.Year == 0 || date.Year == 9999) << date.Year;
        EXPECT_LT(DateTimeToMSecsOfDay(value), MSecsPerDay);
    }
}

TEST(ValueTexts, Booleans) {
    EXPECT_TRUE(AnsiStrToBoolean("tRue"));
    EXPECT_FALSE(AnsiStrToBoolean(BooleanToAnsiStr(false)));
    EXPECT_EQ(ErrorOf(AnsiStrToBoolean, " true"), "' true' is not a valid boolean");
}

// Texts have at most 15 significant digits, which hides the binary error of 0.1 + 0.2. 1E15 would
// need 16 digits and therefore gets an exponent, as does 0.0000012, while 0.00001 is still written
// out.
TEST(ValueTexts, Floats) {
    struct {
        double Value;
        const char* Text;
    } const cases[] = {
        {0, "0"},
        {1.5, "1.5"},
        {-100, "-100"},
        {0.1 + 0.2, "0.3"},
        {1.0 / 3, "0.333333333333333"},
        {0.00001, "0.00001"},
        {0.0000012, "1.2E-6"},
        {123456789012345, "123456789012345"},
        {1e15, "1E15"},
        {-1.25e100, "-1.25E100"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ExtendedToAnsiStr(c.Value), c.Text);
        EXPECT_EQ(ExtendedToAnsiStr(AnsiStrToFloat(c.Text)), c.Text);
    }
    // Blanks around the number, a plus sign and an absent leading zero are accepted: .5 times 10
    // is 5.
    EXPECT_EQ(AnsiStrToFloat(" +.5e1 "), 5);
    for (const char* text : {"", ".", "-", "1,5", "1e", "1 2", "inf", "nan", "0x10", "1e999"}) {
        EXPECT_THROW(AnsiStrToFloat(text), EConvertError) << text;
    }
}

TEST(ValueTexts, Currency) {
    struct {
        const char* Text;
        TKarteiCurrency Value;
        const char* Written;
    } const cases[] = {
        {"0", 0, "0"},
        {"12.5", 125000, "12.5"},
        {"-0.0001", -1, "-0.0001"},
        {"1.00005", 10001, "1.0001"},
        {"-1.00005", -10001, "-1.0001"},
        {"1.00004999", 10000, "1"},
        {"0.00005", 1, "0.0001"},
        {"0.000049", 0, "0"},
        {"1e3", 10000000, "1000"},
        {"0e500", 0, "0"},
        {"922337203685477.5807", INT64_MAX, "922337203685477.5807"},
        {"-922337203685477.5808", INT64_MIN, "-922337203685477.5808"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(AnsiStrToCurr(c.Text), c.Value) << c.Text;
        EXPECT_EQ(CurrToAnsiStr(c.Value), c.Written);
    }
    // 922337203685477.58075 lies below the first value that is too large, but rounding takes it
    // there, so the range also has to be checked after rounding.
    for (const char* text : {"", "1,5", "922337203685477.5808", "922337203685477.58075", "1e40"}) {
        EXPECT_THROW(AnsiStrToCurr(text), EConvertError) << text;
    }
}

TEST(Decimals, CurrencySurvivesTheRecord) {
    for (const TKarteiCurrency value :
         {TKarteiCurrency(0), TKarteiCurrency(-1), TKarteiCurrency(123456), INT64_MIN, INT64_MAX}) {
        EXPECT_EQ(BcdToCurrency(CurrencyToBcd(4, value)), value);
        EXPECT_EQ(BcdToCurrency(CurrencyToBcd(10, value)), value);
    }
    // The first argument is the number of decimals kept: 1.2345 becomes 1.23, -1.235 becomes
    // -1.24, and 999.5 carries into a fourth digit as 1000.
    EXPECT_EQ(BcdToCurrency(CurrencyToBcd(2, 12345)), 12300);
    EXPECT_EQ(BcdToCurrency(CurrencyToBcd(2, -12350)), -12400);
    EXPECT_EQ(BcdToCurrency(CurrencyToBcd(0, 9995000)), 10000000);
}

TEST(Decimals, BcdHoldsTwoDigitsInAByte) {
    const TKarteiBcd bcd = CurrencyToBcd(2, -123400); // the value -12.34
    // With 32 digits the number ends in byte 15, so 12.34 fills bytes 14 and 15. The top bit of
    // SignAndPlaces is the minus sign, and the low bits hold the 2 decimals.
    EXPECT_EQ(bcd.Precision, 32);
    EXPECT_EQ(bcd.SignAndPlaces, 0x82);
    EXPECT_EQ(bcd.Digits[14], 0x12);
    EXPECT_EQ(bcd.Digits[15], 0x34);
    EXPECT_EQ(bcd.Digits[16], 0);

    // The digits 1, 2, 5 with one decimal are 12.5; the fourth digit lies beyond the precision.
    // The next record is 0.000050, which rounds up to one unit. A precision of 0 gives 0, and a
    // number that is too large gives the limit.
    EXPECT_EQ(BcdToCurrency(Bcd(3, 1, {0x12, 0x50})), 125000);
    EXPECT_EQ(BcdToCurrency(Bcd(6, 6, {0x00, 0x00, 0x50})), 1);
    EXPECT_EQ(BcdToCurrency(Bcd(0, 2, {0x12})), 0);
    EXPECT_EQ(BcdToCurrency(Bcd(64, 0, {0x99})), INT64_MAX);
}

TEST(Decimals, CutAndRounded) {
    // Truncation goes towards zero, so -1.9999 becomes -1, whereas rounding takes halves away from
    // zero. Asking for more than the four stored decimals changes nothing.
    EXPECT_EQ(TruncateBcdDecimals(1, 123456), 123000);
    EXPECT_EQ(TruncateBcdDecimals(0, -19999), -10000);
    EXPECT_EQ(RoundBcdDecimals(2, 123450), 123500);
    EXPECT_EQ(RoundBcdDecimals(2, -123450), -123500);
    EXPECT_EQ(RoundBcdDecimals(0, 14999), 10000);
    EXPECT_EQ(RoundBcdDecimals(7, 123456), 123456);

    // The last decimal digit of the integer is the number of decimals, and the digits before it
    // are the number: 123452 is 12345 with 2 decimals, or 123.45. Likewise -52 is -0.05, and 70 is
    // 7 without decimals.
    EXPECT_EQ(ScaledIntToCurrency(123452), 1234500);
    EXPECT_EQ(ScaledIntToCurrency(-52), -500);
    EXPECT_EQ(ScaledIntToCurrency(70), 70000);
    EXPECT_EQ(ScaledIntToCurrency(1234565), 12346); // the value 1.23456
}
