#include "engine/remote/server/ScheduledEvents.h"

#include "engine/expression/FunctionKernels.h"
#include "engine/remote/protocol/ErrorBlock.h"
#include "engine/remote/server/ServerManager.h"
#include "engine/session/EngineManager.h"

namespace kartei {

namespace {

const int MSecsPerMinute = 60000;
const int MinutesPerDay = 24 * 60;
const int FirstWeekdayOfMonth = 32; // value of DayOfMonth; the next values are the second to fourth
const int LastWeekdayOfMonth = 36;

std::int64_t MinutesSinceDayZero(TKarteiDateTime time) {
    return std::int64_t{DateTimeToDayNumber(time)} * MinutesPerDay +
           DateTimeToMSecsOfDay(time) / MSecsPerMinute;
}

int DayOfWeekSundayFirst(TKarteiDateTime date) { // 1 is Sunday
    return DayOfWeekMondayFirst(DateTimeToDayNumber(date)) % 7 + 1;
}

bool IsInRunPeriod(const TKarteiEventSettings& settings, TKarteiDateTime now) {
    const auto between = [&](auto part, TKarteiDateTime first, TKarteiDateTime last) {
        return part(first) <= part(now) && part(now) <= part(last);
    };
    return between(DateTimeToDayNumber, settings.StartDate, settings.EndDate) &&
           between(DateTimeToMSecsOfDay, settings.StartTime, settings.EndTime);
}

bool IsDayOfMonthlyEvent(const TKarteiEventSettings& settings, TKarteiDateTime now) {
    const TKarteiDate today = DecodeDate(now);
    const int wanted = settings.DayOfMonth;
    if (!settings.Months[today.Month - 1]) return false;
    if (wanted < FirstWeekdayOfMonth) return wanted == today.Day;
    if (DayOfWeekSundayFirst(now) != settings.DayOfWeek) return false;
    if (wanted == LastWeekdayOfMonth) return DecodeDate(now + 7).Month != today.Month;
    return wanted - FirstWeekdayOfMonth == (today.Day - 1) / 7;
}

} // namespace

bool IsEventDue(const TKarteiEventSettings& settings, TKarteiDateTime lastRun,
                TKarteiDateTime now) {
    if (!IsInRunPeriod(settings, now)) return false;
    const auto hasPassed = [&](int unit) {
        return (MinutesSinceDayZero(now) - MinutesSinceDayZero(lastRun)) / unit >=
               settings.Interval;
    };
    switch (settings.RunType) {
    case rtOnce:
        return lastRun == 0;
    case rtMinute:
        return hasPassed(1);
    case rtHourly:
        return hasPassed(60);
    case rtDaily:
        return hasPassed(MinutesPerDay);
    case rtWeekly:
        return hasPassed(7 * MinutesPerDay) && settings.Days[DayOfWeekSundayFirst(now) - 1];
    case rtMonthly:
        return DateTimeToDayNumber(lastRun) < DateTimeToDayNumber(now) &&
               IsDayOfMonthlyEvent(settings, now);
    }
    return false;
}

void TKarteiEventScheduler::Start() {
    FTimer.SetInterval(MSecsPerMinute);
    FTimer.SetOnTimer([this] { CheckScheduledEvents(); });
    FTimer.SetEnabled(true);
}

void TKarteiEventScheduler::Stop() {
    FTimer.SetEnabled(false);
    const std::lock_guard lock(FSection);
    FRuns.clear(); // each waits for its thread
}

void TKarteiEventScheduler::CheckScheduledEvents() {
    const std::lock_guard lock(FSection);
    FRuns.remove_if([](const std::future<void>& run) {
        return run.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
    });
    for (const std::string& name : FServer.Configuration().GetEventList()) {
        const auto event = FServer.Configuration().GetEvent(name);
        if (event && !event->InProgress && IsEventDue(event->Settings, event->LastRun, Now()))
            StartScheduledEvent(name);
    }
}

void TKarteiEventScheduler::StartScheduledEvent(const std::string& name) {
    TKarteiServerConfiguration& configuration = FServer.Configuration();
    if (!configuration.ModifyEventInProgress(name, true)) return;
    const auto fail = [this, name](const std::exception& error) { LogFailure(name, error); };
    try {
        FRuns.push_back(std::async(std::launch::async, [this, name, fail, &configuration] {
            CatchFailure([&] { RunEvent(name); }, fail);
            configuration.ModifyEventInProgress(name, false);
        }));
    } catch (const std::system_error& error) { // no thread could be started
        fail(error);
        configuration.ModifyEventInProgress(name, false);
    }
}

void TKarteiEventScheduler::RunEvent(const std::string& name) {
    const std::string event = "Scheduled event " + name;
    FServer.LogEvent(lcInformation, leScheduledEvent, event + " started");
    const auto& handler = FServer.Engine().Events.OnServerScheduledEvent;
    if (!handler || !handler(name))
        return FServer.LogEvent(lcWarning, leScheduledEvent, event + " did not complete");
    FServer.Configuration().ModifyEventLastRun(name);
    FServer.LogEvent(lcInformation, leScheduledEvent, event + " completed");
}

void TKarteiEventScheduler::LogFailure(const std::string& name, const std::exception& error) {
    FServer.LogFailure(leScheduledEvent, "Scheduled event " + name + " error", error);
}

} // namespace kartei
