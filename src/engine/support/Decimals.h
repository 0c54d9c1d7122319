// Decimal values: the currency that the engine computes with, and the BCD that records hold.
#pragma once

#include <cstdint>

namespace kartei {

using TKarteiCurrency = std::int64_t; // ten-thousandths
inline constexpr TKarteiCurrency CurrencyUnit = 10000;

// The value of a BCD field. Each byte holds two digits, the first one in its higher half.
struct TKarteiBcd {
    std::uint8_t Precision = 0;     // number of digits; 0 if no value was set
    std::uint8_t SignAndPlaces = 0; // top bit: negative; low six bits: how many digits are decimals
    std::uint8_t Digits[32] = {};
};
static_assert(sizeof(TKarteiBcd) == 34);

// The result has 32 digits, `decimals` (0 to 32) of them decimals. Halves are rounded away from
// zero.
TKarteiBcd CurrencyToBcd(int decimals, TKarteiCurrency value);
// Rounds to four decimals. A value outside the currency's range becomes the nearest limit.
TKarteiCurrency BcdToCurrency(const TKarteiBcd& value);

// Keep only `decimals` decimals (0 to 4): cut off the others, or round (halves away from zero).
TKarteiCurrency TruncateBcdDecimals(int decimals, TKarteiCurrency value);
TKarteiCurrency RoundBcdDecimals(int decimals, TKarteiCurrency value);

// Converts a number from an old table file. Its last digit is the number of decimals: 123452 is
// 123.45.
TKarteiCurrency ScaledIntToCurrency(std::int64_t value);

} // namespace kartei
