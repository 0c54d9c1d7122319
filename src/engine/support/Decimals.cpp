/*
 * Converts between currencies, counted in ten-thousandths, and BCD numbers or scaled integers, and
 * cuts or rounds decimals. The calculations use the unsigned magnitude, and the sign is applied at
 * the end, so halves are rounded away from 0 and truncating goes towards 0. Results that don't fit
 * become the largest or smallest currency.
 */
#include "engine/support/Decimals.h"

namespace kartei {

namespace {

constexpr int CurrencyDecimals = 4;
constexpr int BcdPrecision = 32;
constexpr std::uint8_t NegativeSign = 0x80;
constexpr std::uint8_t PlacesMask = 0x3F;
constexpr std::uint64_t MaxPositive = INT64_MAX;
constexpr std::uint64_t MaxNegative = MaxPositive + 1;

std::uint64_t PowerOfTen(int exponent) {
    std::uint64_t power = 1;
    while (exponent-- > 0) power *= 10;
    return power;
}

std::uint64_t Magnitude(std::int64_t value) {
    // Subtracts as unsigned, because the smallest int64 has no positive counterpart.
    return value < 0 ? 0 - static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value);
}

std::int64_t ClampWithSign(std::uint64_t magnitude, bool negative) {
    return static_cast<std::int64_t>(negative ? 0 - std::min(magnitude, MaxNegative)
                                              : std::min(magnitude, MaxPositive));
}

std::uint64_t DivideRounded(std::uint64_t value, std::uint64_t divisor) {
    // Compares the remainder instead of adding half the divisor, which could overflow. Of 12350 /
    // 100, the remainder 50 rounds 123 up to 124. The + 1 matters for the divisor 1: a half of 0
    // would round up every value.
    return value / divisor + (value % divisor >= (divisor + 1) / 2);
}

// Returns the value of the last decimal in ten-thousandths: 100 for two decimals.
std::uint64_t ValueOfLastDecimal(int decimals) {
    return PowerOfTen(CurrencyDecimals - std::clamp(decimals, 0, CurrencyDecimals));
}

int GetDigit(const TKarteiBcd& bcd, int index) {
    const int pair = bcd.Digits[index / 2];
    // Two digits share a byte, and the one with the even index is in the upper half.
    return index % 2 ? pair & 15 : pair >> 4;
}

void SetDigit(TKarteiBcd& bcd, int index, int digit) {
    std::uint8_t& pair = bcd.Digits[index / 2];
    pair = static_cast<std::uint8_t>(index % 2 ? (pair & 0xF0) | digit : digit << 4 | (pair & 15));
}

} // namespace

TKarteiBcd CurrencyToBcd(int decimals, TKarteiCurrency value) {
    decimals = std::clamp(decimals, 0, BcdPrecision);
    std::uint64_t digits = Magnitude(value);
    int index = BcdPrecision - 1; // of the currency's last digit
    // With 2 decimals, 12345 (1.2345) becomes 123. With 6, the digits stay, but move two places to
    // the left.
    if (decimals < CurrencyDecimals) {
        digits = DivideRounded(digits, ValueOfLastDecimal(decimals));
    } else {
        index -= decimals - CurrencyDecimals;
    }

    TKarteiBcd bcd;
    bcd.Precision = BcdPrecision;
    bcd.SignAndPlaces = static_cast<std::uint8_t>(decimals);
    // A value that is rounded to 0, such as -0.004 with 2 decimals, gets no sign.
    if (value < 0 && digits) bcd.SignAndPlaces |= NegativeSign;
    for (; digits && index >= 0; digits /= 10)
        SetDigit(bcd, index--, static_cast<int>(digits % 10));
    return bcd;
}

TKarteiCurrency BcdToCurrency(const TKarteiBcd& value) {
    // A damaged precision can't lead beyond the array, which has two digits per byte.
    const int precision = std::min<int>(value.Precision, 2 * sizeof value.Digits);
    const int places = value.SignAndPlaces & PlacesMask;
    const bool negative = value.SignAndPlaces & NegativeSign;

    // Read up to the fourth decimal, the last one of a currency. The next digit decides the
    // rounding.
    const int end = precision - places + CurrencyDecimals;
    std::uint64_t digits = 0;
    // With precision 32 and 3 places, `end` is 33, so a 0 is appended and 1.235 gives 12350. With
    // 6 places it's 30, and the last two digits are left out.
    for (int i = 0; i < end; ++i) {
        const auto digit = static_cast<std::uint64_t>(i < precision ? GetDigit(value, i) : 0);
        // Checked before multiplying, so `digits` never exceeds MaxNegative and the rounding below
        // can't overflow.
        if (digits > (MaxNegative - digit) / 10) return ClampWithSign(MaxNegative, negative);
        digits = digits * 10 + digit;
    }
    // A negative `end` means that even the first digit is too small to affect the rounding.
    if (end >= 0 && end < precision && GetDigit(value, end) >= 5) ++digits;
    return ClampWithSign(digits, negative);
}

TKarteiCurrency TruncateBcdDecimals(int decimals, TKarteiCurrency value) {
    const std::uint64_t unit = ValueOfLastDecimal(decimals);
    // With 2 decimals the unit is 100, and 19999 becomes 19900.
    return ClampWithSign(Magnitude(value) / unit * unit, value < 0);
}

TKarteiCurrency RoundBcdDecimals(int decimals, TKarteiCurrency value) {
    const std::uint64_t unit = ValueOfLastDecimal(decimals);
    return ClampWithSign(DivideRounded(Magnitude(value), unit) * unit, value < 0);
}

TKarteiCurrency ScaledIntToCurrency(std::int64_t value) {
    // The last digit is the number of decimals: 12342 means 1234 with 2 decimals, so 12.34, and
    // returns 123400. With 6 decimals, 12345676 is 1.234567 and gives 12346.
    const std::uint64_t digits = Magnitude(value) / 10;
    const int decimals = static_cast<int>(Magnitude(value) % 10);
    if (decimals >= CurrencyDecimals) {
        return ClampWithSign(DivideRounded(digits, PowerOfTen(decimals - CurrencyDecimals)),
                             value < 0);
    }
    const std::uint64_t unit = ValueOfLastDecimal(decimals);
    // Divides to compare, since the product itself could overflow.
    return ClampWithSign(digits > MaxNegative / unit ? MaxNegative : digits * unit, value < 0);
}

} // namespace kartei
