/*
 * Checks how dates, times and decimal numbers are read and written by a format that the caller
 * gives. Accepted texts are turned back into a standard text for comparison, and refused ones are
 * compared by their error message. The year tests reckon from the current year, so that they also
 * hold later.
 */
#include "engine/support/text/FormattedTexts.h"

#include "base/Errors.h"
#include "engine/support/text/ValueTexts.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

// Returns the result or the message of an EConvertError, so that one table can list accepted and
// refused texts.
template <class TRead>
std::string Outcome(TRead read) {
    try {
        return read();
    } catch (const EConvertError& e) {
        return e.what();
    }
}

TEST(FormattedTexts, ReadsDatesAndTimes) {
    // The month comes first in this pattern, so 31 is refused there. A year is needed both in the
    // text and in the pattern.
    const char* const dates[][3] = {{"12/31/1999", "m/d/yyyy", "1999-12-31"},
                                    {"31/12/1999", "m/d/yyyy", "'31/12/1999' is not a valid date"},
                                    {"31.12", "dd.mm.yyyy", "'31.12' is not a valid date"},
                                    {"1.2", "DD.MM", "'1.2' is not a valid date"}};
    for (const auto& [text, format, expected] : dates)
        EXPECT_EQ(
            Outcome([t = text, f = format] { return DateToAnsiStr(StrToDateWithFormat(t, f)); }),
            expected);
    // With 12, am means hour 0 and pm hour 12; otherwise pm adds 12. An mm after the hour means
    // minutes.
    const char* const times[][3] = {{"12:30 am", "h:mm am/pm", "00:30"},
                                    {"12:30 pm", "h:mm am/pm", "12:30"},
                                    {"1:05 PM", "h:mm am/pm", "13:05"},
                                    {"10:15:30.250", "hh:nn:ss.zzz", "10:15:30.250"},
                                    {"10:15", "hh:mm:ss", "'10:15' is not a valid time"}};
    for (const auto& [text, format, expected] : times)
        EXPECT_EQ(Outcome([t = text, f = format] {
                      return TimeToAnsiStr(StrToTimeWithFormat(t, f), true);
                  }),
                  expected);
    EXPECT_THROW(StrToDateTimeWithFormat("2024-07-03", "yyyy-mm-dd", "hh:mm"), EConvertError);
}

TEST(FormattedTexts, TwoDigitYearsLieInTheWindow) {
    const auto read = [](int year, int window) {
        const std::string text = "3.7." + std::to_string(year % 100);
        return DecodeDate(StrToDateWithFormat(text, "dd.mm.yy", window)).Year;
    };
    const int now = CurrentYear();
    // Years 100 apart share their last two digits. If now is 2024, "74" gives 1974, the oldest
    // year of the window, but "73" gives 2073.
    EXPECT_EQ(read(now - 50, 50), now - 50);
    EXPECT_EQ(read(now - 51, 50), now + 49);
    // A window of 0 takes the current century: "3.7.1" lies in 2001 if now is 2024.
    EXPECT_EQ(read(1901, 0), now / 100 * 100 + 1);
}

TEST(FormattedTexts, WritesByPattern) {
    const TKarteiDateTime moment = AnsiStrToDateTime("2024-07-03 00:05:09.040");
    EXPECT_EQ(DateToStrWithFormat(moment, "dddd, d mmm yy 'day' dd.MM.YYYY"),
              "Wednesday, 3 Jul 24 day 03.07.2024");
    EXPECT_EQ(TimeToStrWithFormat(moment, "h:mm:ss.zzz AM/PM"), "12:05:09.040 AM");
    // 0.75 is 18 hours, which gives 18:05:09. hh pads the hour to 06, while n leaves the 5 as it
    // is.
    EXPECT_EQ(TimeToStrWithFormat(moment + 0.75, "hh-n am/pm"), "06-5 pm");
}

TEST(FormattedTexts, PointIsRefusedIfTheDecimalCharIsAComma) {
    EXPECT_EQ(StrToFloatWithDecimalChar("12,5", ','), 12.5);
    EXPECT_THROW(StrToCurrWithDecimalChar("1.250", ','), EConvertError);
}

} // namespace
} // namespace kartei
