// A TKarteiDateTime counts days since 30 December 1899. The time is added as a fraction of the day,
// also before that date: -0.75 is 29 December at 6:00. Records hold day numbers and milliseconds
// instead: 1 January of year 1 is day 1.
#pragma once

#include <cstdint>

namespace kartei {

using TKarteiDateTime = double;

inline constexpr std::int64_t MSecsPerDay = 86400000;
inline constexpr std::int32_t DayNumberOfZero = 693594; // of 30 December 1899

struct TKarteiDate {
    int Year;
    int Month;
    int Day;
};

struct TKarteiTime {
    int Hour;
    int Minute;
    int Second;
    int MSec;
};

// Return false if the date or time doesn't exist, or if the year isn't 1 to 9999.
bool TryEncodeDate(const TKarteiDate& date, TKarteiDateTime& value);
bool TryEncodeTime(const TKarteiTime& time, TKarteiDateTime& value);

TKarteiDate DecodeDate(TKarteiDateTime value);
TKarteiTime DecodeTime(TKarteiDateTime value); // to the nearest millisecond

// Convert to and from the values of date, time and timestamp fields.
std::int32_t DateTimeToDayNumber(TKarteiDateTime value);
std::int32_t DateTimeToMSecsOfDay(TKarteiDateTime value); // since midnight
double DateTimeToTimestamp(TKarteiDateTime value);
TKarteiDateTime DayNumberToDateTime(std::int32_t day);
TKarteiDateTime MSecsOfDayToDateTime(std::int32_t msecs);
TKarteiDateTime TimestampToDateTime(double timestamp);

TKarteiDateTime Now(); // local time
TKarteiDateTime NowUTC();

} // namespace kartei
