// Dates and times as the engine computes with them.
//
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

// Return false if the date doesn't exist or isn't in the years 1 to 9999, or if the time doesn't
// exist.
bool TryEncodeDate(const TKarteiDate& date, TKarteiDateTime& value);
bool TryEncodeTime(const TKarteiTime& time, TKarteiDateTime& value);

TKarteiDate DecodeDate(TKarteiDateTime value);
TKarteiTime DecodeTime(TKarteiDateTime value); // to the nearest millisecond

// Convert between TKarteiDateTime and the values that records hold in date, time and timestamp
// fields.
std::int32_t DateTimeToDayNumber(TKarteiDateTime value);
std::int32_t DateTimeToMSecs(TKarteiDateTime value); // since midnight
double DateTimeToTimestamp(TKarteiDateTime value);
TKarteiDateTime DayNumberToDateTime(std::int32_t day);
TKarteiDateTime MSecsToDateTime(std::int32_t msecs);
TKarteiDateTime TimestampToDateTime(double timestamp);

TKarteiDateTime Now(); // local time
TKarteiDateTime NowUTC();

} // namespace kartei
