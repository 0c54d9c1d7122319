#include "framework/basics/WKZeit.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

TWKZeit Running(int wert, TWKZeitFormat format) {
    return TWKZeit().Init(wert, format);
}

TWKZeit Clock(int wert, TWKZeitFormat format, int nullzeit) {
    return TWKZeit().Init(wert, format, nullzeit, true);
}

constexpr int Ten = 10 * Zeit::Stunde;

} // namespace

TEST(WKZeit, PrintsInEveryFormat) {
    const struct {
        TWKZeit Time;
        const char* Text;
    } rows[] = {
        {Running(372345, MMMSS), "62:03"},
        {Running(372345, SSMMSS), "1:02:03"},
        {Running(372345, MMM), "62"},
        {Running(372345, SSMM), "1:02"},
        {Running(372345, MMMSSZ), "62:03,4"},
        {Running(372345, SSMMSSZ), "1:02:03,4"},
        {Running(372345, MMMSSHH), "62:03,45"},
        {Running(372345, SSMMSSHH), "1:02:03,45"},
        {Running(12345, SSMMSS), "2:03"},
        {Running(12345, SSMM), "2"},
        {Running(-12345, SSMMSS), "-2:03"},
        {Running(-12345, MMMSSHH), "-2:03,45"},
        {Running(0, MMMSS), "0:00"},
        {Running(0, SSMM), "0"},
        {Running(0, SSMMSSHH), "0:00,00"},
        {Running(372345, TWKZeitFormat(8)), ""},
        {Clock(0, SSMMSS, 0), "0:00:00"},
        {Clock(0, SSMM, 0), "0:00"},
        {Clock(372345, SSMMSS, Ten), "11:02:03"},
        {Clock(-Ten - 1, SSMMSS, Ten), "23:59:59"},
        {Clock(15 * Zeit::Stunde, SSMM, Ten), "1:00"},
        // Special values aren't shown as times.
        {Running(359999999, SSMMSS), "999:59:59"},
        {Running(360000000, SSMMSS), "1000:00:00"},
        {Running(Zeit::Keine, SSMMSS), ""},
        {Running(Zeit::Notstart, SSMMSS), ""},
        {Running(Zeit::AlsNull, SSMMSS), "0.00"},
        {Running(Zeit::GeraeteFehler + 6, SSMMSS), ""},
        {Clock(Zeit::Keine, SSMMSS, Ten), ""},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(row.Time.RptText(), row.Text)
            << row.Time.Wert << " in format " << int(row.Time.WKZeitFormat);
    }
}

TEST(WKZeit, DeviceErrorsAreFormattedIfRequested) {
    for (const auto& [wert, text] : {std::pair{360000105, "Err6"},
                                     {360000113, "ErrE"},
                                     {360000114, ""},
                                     {Zeit::Keine, ""},
                                     {Zeit::AlsNull, "0.00"}}) {
        TWKZeit time = Running(wert, SSMMSS);
        time.ShowSIErrText = true;
        EXPECT_EQ(time.RptText(), text) << wert;
    }
}

TEST(WKZeit, FormatsTimesForDifferencesAndSpreadsheets) {
    EXPECT_EQ(Running(12300, SSMMSS).RptDiffText(), "+2:03");
    EXPECT_EQ(Running(0, SSMMSS).RptDiffText(), "0:00");
    EXPECT_EQ(Running(-12300, SSMMSS).RptDiffText(), "-2:03");
    EXPECT_EQ(Running(Zeit::Keine, SSMMSS).RptDiffText(), "");

    EXPECT_EQ(Running(30300, SSMMSS).RptExcelText(), "0:05:03");
    EXPECT_EQ(Running(-30300, SSMMSS).RptExcelText(), "-0:05:03");
    EXPECT_EQ(Running(90300, SSMMSS).RptExcelText(), "0:15:03");
    EXPECT_EQ(Running(372345, SSMMSS).RptExcelText(), "1:02:03");
    EXPECT_EQ(Running(30300, MMMSS).RptExcelText(), "5:03");
    EXPECT_EQ(Clock(30300, SSMMSS, 0).RptExcelText(), "0:05:03");
}

TEST(WKZeit, ResultTextsUseTheTranslationHook) {
    TWKZeit time = TWKZeit().Init(30300, 3);
    EXPECT_EQ(time.RptText(), "Fehlst");
    SetWKZeitTextHook([](const QString& word) { return "<" + word + ">"; });
    EXPECT_EQ(time.RptText(), "<Fehlst>");
    EXPECT_EQ(time.RptNcExcelText(), "<Fehlst>");
    time.WKZeitAbs = true;
    EXPECT_EQ(time.RptText(), "0:05:03");
    time.ncKen = 10;
    EXPECT_EQ(time.RptNCText(), "");
    SetWKZeitTextHook(nullptr);
}

TEST(WKZeit, ParsesInEveryFormat) {
    constexpr int refused = 4711; // initial value, which stays if the text is refused
    const struct {
        TWKZeit Time;
        const char* Text;
        int Wert;
    } rows[] = {
        {Running(refused, MMMSS), "62:03", 372300},
        {Running(refused, MMMSS), "62:3", refused},
        {Running(refused, MMMSS), "60000:00", refused},
        {Running(refused, SSMMSS), "1:02:03", 372300},
        {Running(refused, SSMMSS), " 2:03 ", 12300},
        {Running(refused, SSMMSS), "2.03", 12300},
        {Running(refused, SSMMSS), "999:59:59", 359999900},
        {Running(refused, SSMMSS), "1000:00:00", refused},
        {Running(refused, SSMMSS), "-2:03", -12300},
        {Running(refused, SSMMSS), "2-:03", refused},
        {Running(refused, SSMMSS), "--2:03", refused},
        {Running(refused, SSMMSS), "2", refused},
        {Running(refused, SSMMSS), "1:60:00", refused},
        {Running(refused, SSMMSS), "1::00", refused},
        {Running(refused, SSMMSS), "1:02:", refused},
        {Running(refused, SSMMSS), "1:2:3:4", refused},
        {Running(refused, SSMMSS), "a:03", refused},
        {Running(refused, SSMMSS), "", Zeit::Keine},
        {Running(refused, MMM), "12", 72000},
        {Running(refused, MMM), "12:30", refused},
        {Running(refused, SSMM), "1:02", 372000},
        {Running(refused, MMMSSZ), "2:03,4", 12340},
        {Running(refused, MMMSSZ), "2:03", refused},
        {Running(refused, SSMMSSZ), "1:02:03,4", 372340},
        {Running(refused, MMMSSHH), "62:03,45", 372345},
        {Running(refused, SSMMSSHH), "1:02:03,45", 372345},
        {Running(refused, SSMMSSHH), "1:02:03", refused},
        {Running(refused, SSMMSSHH), "1,02,03", 6203}, // on the numeric keypad
        {Running(refused, TWKZeitFormat(8)), "1:02:03", refused},
        {Clock(refused, SSMMSS, Ten), "11:02:03", 372300},
        {Clock(refused, SSMMSS, Ten), "09:00:00", -Zeit::Stunde},
        {Clock(refused, SSMMSS, Ten), "24:00:00", refused},
    };
    for (auto row : rows) {
        EXPECT_EQ(row.Time.StrToZeit(row.Text), row.Wert != refused) << row.Text;
        EXPECT_EQ(row.Time.Wert, row.Wert)
            << row.Text << " in format " << int(row.Time.WKZeitFormat);
    }
}

TEST(WKZeit, ReadsTypedClockTimes) {
    const struct {
        TWKZeit Time;
        const char* Text;
        bool Accepted;
        int Wert;
    } rows[] = {
        {Clock(0, SSMMSS, 0), "10:30", true, Ten + 30 * Zeit::Minute},
        {Clock(0, SSMMSS, 0), "0:10:30", true, 63000},
        {Clock(0, SSMMSS, 0), "09:00", true, 9 * Zeit::Stunde},
        {Clock(0, SSMM, 0), "09", true, 9 * Zeit::Stunde},
        {Clock(0, SSMM, 0), "0:30", true, 30 * Zeit::Minute},
        {Clock(0, SSMMSS, 23 * Zeit::Stunde), "00:30", true, 90 * Zeit::Minute},
        {Clock(0, SSMMSS, 0), "25:00", false, 150000}, // returns false, but still sets 25 minutes
        {Clock(0, SSMM, Ten), "11", true, Zeit::Stunde},
        {Clock(0, SSMMSS, Ten), "09:00:00", true, 23 * Zeit::Stunde},
        {Clock(0, SSMMSS, Ten), "9:30", true, 23 * Zeit::Stunde + 30 * Zeit::Minute},
        {Clock(0, SSMMSSZ, Ten), "11:02:03,4", true, 372340},
        {Clock(0, SSMMSSZ, Ten), "11:02:03", true, 372300},
        {Clock(0, SSMMSSHH, Ten), "11:02:03,4", true, 372340},
        {Clock(0, SSMMSSHH, Ten), "11,02,03", true, 372300}, // on the numeric keypad
        {Clock(0, SSMMSSZ, Ten), "9:30", true, 23 * Zeit::Stunde + 30 * Zeit::Minute},
        {Clock(0, SSMMSSZ, Ten), "09:00:00,5", true, 23 * Zeit::Stunde + 50},
        {Clock(0, SSMMSS, Ten), "", true, Zeit::Keine},
        {Running(0, SSMMSS), "10:30", true, 63000},
        {Running(0, SSMMSSZ), "10:30", true, 63000},
    };
    for (auto row : rows) {
        EXPECT_EQ(row.Time.CheckFormat(row.Text), row.Accepted) << row.Text;
        EXPECT_EQ(row.Time.Wert, row.Wert) << row.Text;
    }
}

TEST(WKZeit, RoundsTowardsZero) {
    const struct {
        TWKZeitFormat Format;
        int Wert, Rounded;
    } rows[] = {{MMMSS, 12399, 12300},   {SSMMSS, -150, -100},
                {MMM, 12399, 12000},     {SSMMSSZ, 12399, 12390},
                {MMMSSHH, 12399, 12399}, {SSMM, Zeit::Notstart, Zeit::Notstart}};
    for (const auto& row : rows) {
        TWKZeit time = Running(row.Wert, row.Format);
        time.RoundTime();
        EXPECT_EQ(time.Wert, row.Rounded) << row.Wert << " in format " << int(row.Format);
    }
}

TEST(WKZeit, ClockTimesSurviveFormattingAndParsing) {
    TWKZeit time;
    EXPECT_EQ(time.Init(QTime(11, 2, 3, 456), SSMMSSHH, Ten).Wert, 372345);
    EXPECT_EQ(time.GetTime(), QTime(11, 2, 3, 450));
    EXPECT_EQ(time.Init(QTime(9, 0), SSMMSS, Ten).Wert, 23 * Zeit::Stunde);
    EXPECT_EQ(time.Init(QTime(0, 0), SSMMSS, Ten).Wert, 14 * Zeit::Stunde);
    EXPECT_TRUE(time.Init(QTime(), SSMMSS, Ten).IsNull());

    const QDate day(2024, 5, 4);
    const auto reading = [&](int days, QTime clock) {
        return TWKZeit().Init(QDateTime(day.addDays(days), clock), SSMMSS, day, Ten).Wert;
    };
    EXPECT_EQ(reading(0, {9, 59, 58, 500}), -100);
    EXPECT_EQ(reading(1, {11, 0}), 25 * Zeit::Stunde);
    EXPECT_EQ(reading(42, {11, 0}), Zeit::Keine);

    EXPECT_FALSE(Clock(Zeit::Keine, SSMMSS, Ten).GetTime().isValid());
    EXPECT_FALSE(Clock(14 * Zeit::Stunde, SSMMSS, Ten).GetTime().isValid());
    EXPECT_EQ(Clock(Zeit::Stunde, SSMMSS, Zeit::Keine).GetTime(), QTime(1, 0));
}

TEST(WKZeit, SumsWithSpecialValuesAreNoTimes) {
    EXPECT_EQ(AddWKZeit(100, 200), 300);
    EXPECT_EQ(SubWKZeit(100, 200), -100);
    EXPECT_EQ(AddWKZeit(359999999, 1), 360000000);
    EXPECT_EQ(AddWKZeit(360000000, -1), Zeit::Keine);
    EXPECT_EQ(SubWKZeit(Zeit::Keine, Zeit::Keine), Zeit::Keine);
    EXPECT_EQ(AddWKZeit(359999999, 106), Zeit::Keine); // not the value of a device error
    EXPECT_EQ(SubWKZeit(-2000000000, 300000000), Zeit::Keine);
}

TEST(WKZeit, SecondsForDataExchange) {
    EXPECT_EQ(WKZeitToSekStr(12345, SSMMSS), "123");
    EXPECT_EQ(WKZeitToSekStr(12345, SSMMSSZ), "123.4");
    EXPECT_EQ(WKZeitToSekStr(-12345, SSMMSSHH), "-123.45");
    EXPECT_EQ(WKZeitToSekStr(Zeit::Keine, SSMMSS), "");
    EXPECT_EQ(WKZeitToSekStr(Zeit::GeraeteFehler + 6, SSMMSS), "");
}

TEST(WKZeit, ListsSortByResultThenTime) {
    TWKZeitListe list;
    int id = 0;
    for (const int nc : {9, 8, 7, 6, 5, 4, 3, 2, 1, 0}) list.AddObject(nc, 1000 + id++, nc);
    list.AddObject(100, 6000, 0);
    list.AddObject(101, 500, 0);
    list.AddObject(102, 500, 0);
    list.SortList();
    std::vector<int> order;
    for (const TWKZeitItem& item : list) order.push_back(item.IdNr);
    EXPECT_THAT(order, ElementsAre(101, 102, 0, 100, 6, 5, 3, 4, 2, 1, 7, 8, 9));

    EXPECT_EQ(TWKZeit().Init(1, 7).CompareTo(TWKZeit().Init(2, 10)), 0);
    EXPECT_EQ(TWKZeit().Init(1, 3).CompareTo(TWKZeit().Init(2, 3)), -1);
    EXPECT_EQ(TWKZeit().Init(1, 1).CompareTo(TWKZeit().Init(2, 6)), 1);
}
