/*
 * Checks when a scheduled event is due and how the scheduler runs it. The first test feeds
 * IsEventDue from a table of settings and times, so it needs neither server nor clock. The second
 * calls the scheduler of a test server by hand, with Stop after the checks so that a run has ended
 * before its results are compared.
 */
#include "engine/remote/server/ScheduledEvents.h"

#include "support/engine/TestServer.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

using testing::ElementsAre;

// Returns a time in 2025, in which 3 March is a Monday.
TKarteiDateTime At(int day, int month, int hour = 12, int minute = 0, int second = 0) {
    TKarteiDateTime date = 0, time = 0;
    TryEncodeDate({2025, month, day}, date);
    TryEncodeTime({hour, minute, second, 0}, time);
    return date + time;
}

// The period ends on day 2,000,000 and the time of day with its last millisecond, so the end
// doesn't limit the cases. The weekday set is Monday. February and March are among the months set,
// May isn't.
TKarteiEventSettings Every(TEventRunType type, std::uint16_t interval = 1) {
    return {.RunType = type,
            .EndDate = 2e6,
            .EndTime = MSecsOfDayToDateTime(MSecsPerDay - 1),
            .Interval = interval,
            .Days = {false, true},
            .Months = {false, true, true, true}};
}

// Values of dayOfMonth above 31 choose a weekday of the month: 32 the first, 35 the fourth, 36 the
// last. Weekday 6 is Friday, so 32 means 7 March and 36 means 28 February.
TKarteiEventSettings Monthly(std::uint8_t dayOfMonth, std::uint8_t dayOfWeek = 6) {
    TKarteiEventSettings settings = Every(rtMonthly);
    settings.DayOfMonth = dayOfMonth;
    settings.DayOfWeek = dayOfWeek;
    return settings;
}

// Days and times are checked apart: 3 March 8:00 to 4 March 9:00 allows 8:00 to 9:00 on both days,
// ends included, but not 9:00:01 on the first.
TKarteiEventSettings Between(TKarteiDateTime first, TKarteiDateTime last) {
    return {.StartDate = first, .EndDate = last, .StartTime = first, .EndTime = last};
}

// Minutes count by the clock: after 12:00:41 an event is due at 12:01:40, only 59 seconds later,
// but after 12:00:01 it isn't due at 12:00:59.
TEST(ScheduledEvents, AreDueByTheirRules) {
    const struct {
        TKarteiEventSettings Settings;
        TKarteiDateTime LastRun, Now;
        bool IsDue;
    } cases[] = {
        {Every(rtOnce), 0, At(3, 3), true},
        {Every(rtOnce), At(1, 1), At(3, 3), false},
        {Between(At(3, 3, 8), At(4, 3, 9)), 0, At(3, 3, 8), true},
        {Between(At(3, 3, 8), At(4, 3, 9)), 0, At(4, 3, 9), true},
        {Between(At(3, 3, 8), At(4, 3, 9)), 0, At(3, 3, 9, 0, 1), false},
        {Between(At(3, 3, 8), At(4, 3, 9)), 0, At(5, 3, 8), false},
        {Between(At(3, 3, 23), At(4, 3, 1)), 0, At(3, 3, 23, 30), false},
        {Every(rtMinute), At(3, 3, 12, 0, 41), At(3, 3, 12, 1, 40), true},
        {Every(rtMinute), At(3, 3, 12, 0, 1), At(3, 3, 12, 0, 59), false},
        {Every(rtMinute, 5), At(3, 3, 23, 58), At(4, 3, 0, 2), false},
        {Every(rtHourly), At(3, 3, 10), At(3, 3, 10, 59), false},
        {Every(rtHourly), At(3, 3, 10, 0, 30), At(3, 3, 11), true},
        {Every(rtDaily), At(3, 3, 10), At(4, 3, 9, 59), false},
        {Every(rtDaily), At(3, 3, 10), At(4, 3, 10), true},
        {Every(rtWeekly), 0, At(3, 3), true},
        {Every(rtWeekly), 0, At(4, 3), false},
        {Every(rtWeekly), At(3, 3), At(10, 3, 11), false},
        {Every(rtWeekly), At(3, 3), At(10, 3), true},
        {Every(rtWeekly, 2), At(3, 3), At(10, 3), false},
        {Monthly(31), 0, At(31, 3), true},
        {Monthly(31), At(31, 3, 1), At(31, 3), false},
        {Monthly(31), 0, At(30, 4), false},
        {Monthly(31), 0, At(31, 5), false},
        {Monthly(0), 0, At(7, 3), false},
        {Monthly(32), 0, At(7, 3), true},
        {Monthly(32), 0, At(6, 3), false},
        {Monthly(32), 0, At(14, 3), false},
        {Monthly(35), 0, At(28, 2), true},
        {Monthly(36), 0, At(28, 2), true},
        {Monthly(36), 0, At(21, 2), false},
        {Monthly(36, 2), 0, At(24, 3), false},
        {Monthly(36, 2), 0, At(31, 3), true},
        {Monthly(37, 2), 0, At(31, 3), false},
        {Every(static_cast<TEventRunType>(6)), 0, At(3, 3), false},
    };
    for (const auto& one : cases)
        EXPECT_EQ(IsEventDue(one.Settings, one.LastRun, one.Now), one.IsDue) << &one - cases;
}

TEST(ScheduledEvents, RunAgainUntilTheyCompleteButNeverTwiceAtOnce) {
    std::atomic<int> runs = 0;
    TKarteiEvent gate;
    TTestServer server([&](TKarteiEngineManager& engine) {
        engine.Events.OnServerScheduledEvent = [&](const std::string& name) {
            // Holds the first run until the second check is over, which must not start the event
            // again.
            if (++runs == 1) gate.WaitFor(30000);
            if (runs == 2) throw EDatabaseError(name + " klemmt");
            return runs == 3;
        };
    });
    server.Configuration().AddEvent("Sichern", Every(rtOnce));
    server.ClearLog();
    TKarteiEventScheduler& scheduler = server.Server().Scheduler();
    scheduler.CheckScheduledEvents();
    scheduler.CheckScheduledEvents();
    gate.Signal();
    scheduler.Stop();
    EXPECT_EQ(runs, 1);

    // Run 2 throws and run 3 returns true. The third pass must start nothing, because an rtOnce
    // event is finished once it has completed.
    for (int i = 0; i < 3; ++i) {
        scheduler.CheckScheduledEvents();
        scheduler.Stop();
    }
    const std::string started = "Scheduled event Sichern started";
    EXPECT_THAT(server.Log(), ElementsAre(started, "Scheduled event Sichern did not complete",
                                          started, "Scheduled event Sichern error [Sichern klemmt]",
                                          started, "Scheduled event Sichern completed"));
    server.Restart();
    // Read after a restart, so the last run must have been stored. The tolerance is in days: 0.1
    // is 2.4 hours.
    EXPECT_NEAR(server.Configuration().GetEvent("Sichern")->LastRun, Now(), 0.1);
}

} // namespace
} // namespace kartei
