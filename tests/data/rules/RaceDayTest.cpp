#include "data/rules/times/RaceDay.h"

#include "support/data/TimeZone.h"

#include <gtest/gtest.h>

namespace {

// The race begins on Sunday, 12.05.2024. "10:00+" lasts more than a day.
TRaceDay Race(QString nullzeit) {
    const bool isLong = nullzeit.endsWith('+');
    if (isLong) nullzeit.chop(1);
    return {QDate(2024, 5, 12), QTime::fromString(nullzeit, "hh:mm").msecsSinceStartOfDay() / 10,
            isLong};
}

// "12 10:30": day of May 2024
QDateTime Moment(const QString& text) {
    return QDateTime::fromString("2024-05-" + text, "yyyy-MM-dd hh:mm");
}

} // namespace

TEST(RaceDay, OlderPunchesDoNotCount) {
    const struct {
        const char *Nullzeit, *Read, *Taken;
        bool Counts;
    } cases[] = {
        {"10:00", "12 10:30", "12 10:05", true},
        {"10:00", "12 10:30", "12 00:00", true},
        {"10:00", "12 10:30", "11 18:00", false}, // yesterday's test
        {"10:00", "12 10:30", "08 10:05", false}, // last Wednesday
        {"10:00", "12 10:30", "13 10:05", true},  // a clock is a day fast
        // Over midnight.
        {"20:00", "13 03:00", "12 21:00", true},
        {"20:00", "13 03:00", "11 21:00", false},
        {"00:30", "12 01:00", "11 23:50", true}, // slow clock
        {"20:00", "12 01:00", "11 23:00", true}, // the stored date is that of the next morning
        // The race lasts longer than a day.
        {"10:00+", "14 09:00", "12 10:05", true},
        {"10:00+", "14 09:00", "11 10:05", false},
        // A rehearsal takes place two days before the race. Its punches count during the rehearsal,
        // but not on the race day.
        {"10:00", "10 15:00", "10 14:30", true},
        {"10:00", "10 15:00", "09 14:30", false},
        {"10:00", "11 00:20", "10 23:50", true},
        {"10:00", "12 10:30", "10 14:30", false},
        // The punch is read after the race. It counts if it was made during the race. It also
        // counts if it was made on the day when it is read, because this may be a new race whose
        // date wasn't set.
        {"10:00", "13 19:00", "12 10:05", true},
        {"10:00", "22 10:30", "12 10:05", true},
        {"10:00", "22 10:30", "22 10:05", true},
        {"10:00", "22 10:30", "15 10:05", false},
        {"10:00", "22 10:30", "08 10:05", false},
    };
    for (const auto& c : cases) {
        const QDateTime taken = Moment(c.Taken), read = Moment(c.Read);
        const int weekday = taken.date().dayOfWeek() % 7;
        const TRaceDay race = Race(c.Nullzeit);
        EXPECT_EQ(race.IsOfRace(taken, read), c.Counts) << c.Read << " < " << c.Taken;
        if (taken > read || taken.daysTo(read) > 5) continue; // the weekday means another date
        EXPECT_EQ(race.IsOfRace(weekday, taken.time().msecsSinceStartOfDay() / 10, read), c.Counts)
            << c.Read << " < weekday of " << c.Taken;
    }
}

// A card 5 read at 10:53 must not count as 22:53 when the reader's memory is read later.
TEST(RaceDay, TwelveHourTimesAreReadAsTimesDuringTheRace) {
    const struct {
        const char *Nullzeit, *Read, *End;
    } cases[] = {
        {"10:00", "12 11:30", "12 12:30"},  {"10:00", "12 23:30", "12 21:00"},
        {"10:00", "13 09:00", "12 21:00"},  {"20:00", "13 09:00", "13 07:00"},
        {"10:00+", "13 09:00", "13 10:00"}, {"10:00", "10 15:00", "10 16:00"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Race(c.Nullzeit).LimitOfTwelveHourTimes(Moment(c.Read)), Moment(c.End)) << c.Read;
    }
}

// On Sunday, 31.03.2024, PCs change their clocks from 2:00 to 3:00. Stations don't.
TEST(RaceDay, TimesOfAPCAreCorrectedForTheClockChange) {
    const TTimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
    const int night = 22 * Zeit::Stunde;
    const auto at = [](const TRaceDay& race, int day, int hour) {
        return race.ZeitAt({QDate(2024, 3, day), QTime(hour, 0)}) / Zeit::Stunde;
    };
    const TRaceDay shortRace(QDate(2024, 3, 30), night, false);
    EXPECT_EQ(at(shortRace, 30, 23), 1);
    EXPECT_EQ(at(shortRace, 31, 4), 5);
    EXPECT_EQ(at(shortRace, 30, 21), 23); // before the zero time: the next day
    EXPECT_EQ(at(shortRace, 10, 4), 6);   // on other days only the time of day counts
    EXPECT_EQ(shortRace.MomentAt(5 * Zeit::Stunde), QDateTime(QDate(2024, 3, 31), QTime(4, 0)));
    // In a race of several days, the stations are set to summer time, too. So 23:00 on Sunday
    // counts as 25 hours after 22:00 on Saturday.
    const TRaceDay longRace(QDate(2024, 3, 30), night, true);
    EXPECT_EQ(at(longRace, 31, 23), 25);
    EXPECT_EQ(longRace.MomentAt(25 * Zeit::Stunde), QDateTime(QDate(2024, 3, 31), QTime(23, 0)));

    // If a race on Saturday afternoon continues on Sunday morning, the stations are also set to
    // summer time. So 10:00 on Sunday counts as 20 hours after 14:00 on Saturday.
    const TRaceDay chase(QDate(2024, 3, 30), 14 * Zeit::Stunde, false);
    EXPECT_EQ(at(chase, 31, 10), 20);
    EXPECT_EQ(chase.MomentAt(20 * Zeit::Stunde), QDateTime(QDate(2024, 3, 31), QTime(10, 0)));

    // If the zero time is on the day of the clock change, the clock's time counts.
    for (const QDate day : {QDate(2024, 3, 31), QDate(2024, 10, 27)}) {
        for (const int nullzeit : {0, 9}) {
            const TRaceDay race(day, nullzeit * Zeit::Stunde, false);
            const QDateTime halfPastTen(day, QTime(10, 30));
            const int zeit = (10 - nullzeit) * Zeit::Stunde + 30 * Zeit::Minute;
            EXPECT_EQ(race.ZeitAt(halfPastTen), zeit);
            EXPECT_EQ(race.MomentAt(zeit), halfPastTen);
        }
    }
}

// The hour skipped in spring and the hour repeated in autumn belong to the race.
TEST(RaceDay, TimesMatchTheStationsInTheNightOfTheClockChange) {
    const TTimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
    const int night = 22 * Zeit::Stunde;
    for (const auto& [saturday, ahead] :
         {std::pair(QDate(2024, 3, 30), -3600), std::pair(QDate(2024, 10, 26), 3600)}) {
        const TRaceDay race(saturday, night, false);
        for (int minutes = -60; minutes < 12 * 60; minutes += 30) {
            const QDateTime moment = race.Nullzeit().addSecs(minutes * 60);
            const int zeit = minutes * Zeit::Minute;
            EXPECT_EQ(race.SignedZeitAt(moment), zeit) << minutes;
            EXPECT_EQ(race.MomentAt(zeit), moment) << minutes;
        }
        const QDateTime morning(saturday.addDays(1), QTime(8, 0));
        EXPECT_EQ(race.ClockChangeSeconds(morning), ahead);
        EXPECT_EQ(TRaceDay(saturday, night, true).ClockChangeSeconds(morning),
                  0); // stations are set again
    }
}

TEST(RaceDay, ATypedTimeOfDayGetsTheDayOfALongRace) {
    const int typed = 4 * Zeit::Stunde + 6 * Zeit::Minute; // 14:06
    const QDateTime now = Moment("13 15:00");
    EXPECT_EQ(Race("10:00").WithDeducedDay(typed, Zeit::Keine, now), typed);
    EXPECT_EQ(Race("10:00+").WithDeducedDay(typed, Zeit::Keine, now), typed + Zeit::Tag);
    EXPECT_EQ(Race("10:00+").WithDeducedDay(typed, Zeit::Keine, Moment("13 14:00")),
              typed + Zeit::Tag);
    EXPECT_EQ(Race("10:00+").WithDeducedDay(typed, Zeit::Keine, Moment("13 12:00")), typed);
    EXPECT_EQ(Race("10:00+").WithDeducedDay(typed, 30 * Zeit::Stunde, Moment("20 12:00")),
              typed + 2 * Zeit::Tag);
}

TEST(RaceDay, ACorrectedTimeOfDayKeepsItsDay) {
    const struct {
        const char* Nullzeit;
        double Typed, Former, Expected; // hours after the zero time
    } cases[] = {
        {"10:00+", 0.25, 24, 24.25},
        {"10:00+", 23.5, 24, 23.5}, // 10:00 on Monday becomes 10:15 or 9:30
        {"10:00+", 0.5, 23.5, 24.5},
        {"10:00+", 0, 36, 24}, // from 9:30 to 10:30, from 22:00 to 10:00
        {"10:00+", 0.5, 0.25, 0.5},
        {"10:00+", 23.5, 2, 23.5},
        {"20:00+", 4.25, 3.75, 4.25},
        {"20:00+", 3.75, 4.25, 3.75}, // over midnight
        {"20:00+", 4.25, 27.75, 28.25},
        {"10:00", 0.5, 23.5, 0.5},
        {"10:00", 0.25, 24, 24.25}, // typed before the race was set to a day
    };
    const auto zeit = [](double hours) { return int(hours * Zeit::Stunde); };
    for (const auto& [nullzeit, typed, former, expected] : cases) {
        EXPECT_EQ(Race(nullzeit).WithDayNear(zeit(typed), zeit(former)), zeit(expected))
            << nullzeit << ' ' << typed << " for " << former;
    }
    EXPECT_EQ(Race("10:00+").WithDayNear(Zeit::Stunde, Zeit::Keine), Zeit::Stunde);
    EXPECT_EQ(Race("10:00+").WithDayNear(Zeit::Keine, zeit(24)), Zeit::Keine);
}

TEST(RaceDay, RecognisesFutureTimes) {
    const struct {
        const char *Nullzeit, *Now;
        int Minutes; // minutes after the zero time
        bool IsAhead;
    } cases[] = {
        {"10:00", "12 11:00", 78, true},  {"10:00", "12 11:00", 61, false}, // clocks may differ
        {"20:00", "13 01:00", 318, true}, {"20:00", "13 01:00", 299, false},
        {"10:00", "12 09:00", 30, false}, // rehearsal
        {"10:00", "10 11:00", 78, false}, {"10:00", "14 09:00", 78, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Race(c.Nullzeit).IsInFuture(c.Minutes * Zeit::Minute, Moment(c.Now)), c.IsAhead)
            << c.Now << ' ' << c.Minutes;
    }
    EXPECT_FALSE(Race("10:00").IsInFuture(Zeit::Keine, Moment("12 11:00")));
}

TEST(RaceDay, PunchesWithoutADateCount) {
    const QDateTime read = Moment("12 10:30");
    EXPECT_TRUE(Race("10:00").IsOfRace(QDateTime(), read));
    EXPECT_TRUE(Race("10:00").IsOfRace(-1, Zeit::Stunde, read));
    EXPECT_TRUE(Race("10:00").IsOfRace(3, Zeit::Keine, read));
    EXPECT_TRUE(Race("10:00").IsOfRace(3, Zeit::Stunde, QDateTime()));
    const TRaceDay undated(QDate(), 0, false);
    EXPECT_TRUE(undated.IsOfRace(Moment("12 10:05"), read));
    EXPECT_FALSE(undated.IsOfRace(Moment("08 10:05"), read));
}

TEST(RaceDay, AWeekdayMeansTheLastOneBeforeTheReadout) {
    const struct {
        int Weekday;
        const char *Time, *Moment;
    } cases[] = {
        {0, "10:05", "12 10:05"}, {6, "23:00", "11 23:00"},
        {3, "18:00", "08 18:00"}, {0, "11:30", "12 11:30"}, // a clock an hour fast
        {0, "23:30", "05 23:30"}, {1, "10:05", "06 10:05"},
    };
    for (const auto& c : cases) {
        const int zeit = QTime::fromString(c.Time, "hh:mm").msecsSinceStartOfDay() / 10;
        EXPECT_EQ(LastMomentAllowingFastClock(c.Weekday, zeit, Moment("12 10:30")),
                  Moment(c.Moment))
            << c.Moment;
    }
}
