/*
 * Converts between calendar parts, field values and days with a fraction. Decoding goes through
 * TotalMSecs(), which rounds to whole milliseconds and limits the range, and DaysRoundedDown(),
 * which splits off the day. So the date and the time of one value always fit together. The two
 * encoding functions check the parts first and leave `value` unchanged if they fail.
 */
#include "engine/support/DateTime.h"

#include "base/SystemCalls.h"

#include <chrono>
#include <cmath>

namespace kartei {

namespace {

using namespace std::chrono;

constexpr sys_days DayZero = year(1899) / December / 30;

constexpr TKarteiDateTime FirstDay = -DayNumberOfZero; // day number 0, as in an empty date field
constexpr TKarteiDateTime EndOfLastDay = 2958466;      // 1 January of year 10000

// Returns the milliseconds since day 0. Day and time are both computed from them, so a time that is
// rounded up to midnight belongs to the next day. Invalid values of damaged records become the
// first or last valid date.
std::int64_t TotalMSecs(TKarteiDateTime value) {
    // The negated comparison also catches NaN, which would pass a plain value < FirstDay.
    if (!(value >= FirstDay)) value = FirstDay;
    const std::int64_t msecs = std::llround(std::min(value, EndOfLastDay) * double(MSecsPerDay));
    // Keeps the last millisecond of year 9999 as the maximum, even if rounding has reached
    // midnight.
    return std::min(msecs, std::int64_t(EndOfLastDay) * MSecsPerDay - 1);
}

std::int64_t DaysRoundedDown(std::int64_t msecs) {
    // Plain division rounds towards 0 and would put -0.75 on day 0. Here -64800000 becomes
    // -151199999, which gives day -1, and DateTimeToMSecsOfDay() then finds 21600000, which is
    // 6:00.
    return (msecs >= 0 ? msecs : msecs - MSecsPerDay + 1) / MSecsPerDay;
}

TKarteiDateTime FromMSecs(std::int64_t msecs) {
    return static_cast<double>(msecs) / static_cast<double>(MSecsPerDay);
}

TKarteiDateTime UTCFromSystemTime(system_clock::time_point time) {
    return FromMSecs(duration_cast<milliseconds>(time - DayZero).count());
}

} // namespace

bool TryEncodeDate(const TKarteiDate& date, TKarteiDateTime& value) {
    // Checked before the conversion, because month and day of std::chrono hold only small numbers,
    // and a large one could turn into a valid one.
    if (date.Year < 1 || date.Year > 9999 || date.Month < 1 || date.Month > 12 || date.Day < 1 ||
        date.Day > 31) {
        return false;
    }
    const year_month_day day(year(date.Year), month(static_cast<unsigned>(date.Month)),
                             std::chrono::day(static_cast<unsigned>(date.Day)));
    // Finds days that the month doesn't have, such as 30 February.
    if (!day.ok()) return false;
    value = static_cast<double>((sys_days(day) - DayZero).count());
    return true;
}

bool TryEncodeTime(const TKarteiTime& time, TKarteiDateTime& value) {
    const auto within = [](int part, int end) { return part >= 0 && part < end; };
    if (!within(time.Hour, 24) || !within(time.Minute, 60) || !within(time.Second, 60) ||
        !within(time.MSec, 1000)) {
        return false;
    }
    // 6:00 gives 21600000 milliseconds and so 0.25. The largest sum, 86399999, fits into an int.
    value = FromMSecs(((time.Hour * 60 + time.Minute) * 60 + time.Second) * 1000 + time.MSec);
    return true;
}

TKarteiDate DecodeDate(TKarteiDateTime value) {
    const year_month_day day(DayZero + days(DaysRoundedDown(TotalMSecs(value))));
    return {static_cast<int>(day.year()), static_cast<int>(static_cast<unsigned>(day.month())),
            static_cast<int>(static_cast<unsigned>(day.day()))};
}

TKarteiTime DecodeTime(TKarteiDateTime value) {
    const int msecs = DateTimeToMSecsOfDay(value);
    // 45296789 gives 12 hours, 754 % 60 = 34 minutes, 56 seconds and 789 milliseconds.
    return {msecs / 3600000, msecs / 60000 % 60, msecs / 1000 % 60, msecs % 1000};
}

std::int32_t DateTimeToDayNumber(TKarteiDateTime value) {
    // The first valid day gives 0, the number of an empty date field.
    return static_cast<std::int32_t>(DaysRoundedDown(TotalMSecs(value))) + DayNumberOfZero;
}

std::int32_t DateTimeToMSecsOfDay(TKarteiDateTime value) {
    const std::int64_t msecs = TotalMSecs(value);
    return static_cast<std::int32_t>(msecs - DaysRoundedDown(msecs) * MSecsPerDay);
}

double DateTimeToTimestamp(TKarteiDateTime value) {
    // Counts from day number 0 instead of 30 December 1899. A double holds these whole numbers
    // exactly.
    return static_cast<double>(TotalMSecs(value) + DayNumberOfZero * MSecsPerDay);
}

TKarteiDateTime DayNumberToDateTime(std::int32_t day) {
    // Doesn't check the range. TotalMSecs() limits the value when it's decoded.
    return static_cast<double>(day) - DayNumberOfZero;
}

TKarteiDateTime MSecsOfDayToDateTime(std::int32_t msecs) {
    return FromMSecs(msecs);
}

TKarteiDateTime TimestampToDateTime(double timestamp) {
    return (timestamp - static_cast<double>(DayNumberOfZero * MSecsPerDay)) /
           static_cast<double>(MSecsPerDay);
}

TKarteiDateTime Now() {
    // Seconds and milliseconds come from this one reading. With two, a second could pass in
    // between.
    const auto time = system_clock::now();
    const std::time_t seconds = system_clock::to_time_t(floor<std::chrono::seconds>(time));
    const std::tm local = ToLocalTime(seconds);
    TKarteiDateTime date = 0, timeOfDay = 0;
    const auto msec = duration_cast<milliseconds>(time - floor<std::chrono::seconds>(time)).count();
    TryEncodeDate({local.tm_year + 1900, local.tm_mon + 1, local.tm_mday}, date);
    // A leap second has tm_sec 60, which TryEncodeTime() would reject, leaving the time at
    // midnight.
    TryEncodeTime({local.tm_hour, local.tm_min, std::min(local.tm_sec, 59), static_cast<int>(msec)},
                  timeOfDay);
    return date + timeOfDay;
}

TKarteiDateTime NowUTC() {
    return UTCFromSystemTime(system_clock::now());
}

} // namespace kartei
