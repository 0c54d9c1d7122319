// Decimal values: the currency that the engine computes with, and the BCD that records hold.
#pragma once

#include <cstdint>

namespace kartei {

using TKarteiCurrency = std::int64_t; // ten-thousandths
inline constexpr TKarteiCurrency CurrencyUnit = 10000;

// The value of a BCD field. Digits stand two in a byte, the higher half first.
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

// Cut or round (halves away from zero) to a number of decimals, at most 4.
TKarteiCurrency TruncateBcdDecimals(int decimals, TKarteiCurrency value);
TKarteiCurrency RoundBcdDecimals(int decimals, TKarteiCurrency value);

// In old table files, the last digit of the number is the count of decimals: 123452 is 123.45.
TKarteiCurrency ScaledIntToCurrency(std::int64_t value);

} // namespace kartei
