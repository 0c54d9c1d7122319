// Dates and times as the engine computes with them.
//
// A TKarteiDateTime counts days since 30 December 1899; the fraction is the time of that day, also
// for days before. Records hold day numbers and milliseconds instead: 1 January of year 1 is day 1.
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

// False where there is no such date (years 1 to 9999) or time.
bool TryEncodeDate(const TKarteiDate& date, TKarteiDateTime& value);
bool TryEncodeTime(const TKarteiTime& time, TKarteiDateTime& value);

TKarteiDate DecodeDate(TKarteiDateTime value);
TKarteiTime DecodeTime(TKarteiDateTime value); // to the nearest millisecond

// Between date-times and what records hold for date, time and timestamp fields.
std::int32_t DateTimeToDayNumber(TKarteiDateTime value);
std::int32_t DateTimeToMSecs(TKarteiDateTime value); // since midnight
double DateTimeToTimestamp(TKarteiDateTime value);
TKarteiDateTime DayNumberToDateTime(std::int32_t day);
TKarteiDateTime MSecsToDateTime(std::int32_t msecs);
TKarteiDateTime TimestampToDateTime(double timestamp);

TKarteiDateTime Now(); // local time
TKarteiDateTime NowUTC();

} // namespace kartei
