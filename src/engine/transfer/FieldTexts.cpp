/*
 * Converts single field values between their stored bytes and text, choosing the routine by the
 * field's data type. Dates, times and decimal separators follow the caller's TKarteiTextFormat,
 * and types without a case of their own go through ConvertDataValue. A failure comes back as false
 * or std::nullopt, so that the caller can raise an error that fits its own context. Reading has
 * extra cases for the 16-bit integers because of their range check.
 */
#include "engine/transfer/FieldTexts.h"

#include "base/Errors.h"
#include "engine/expression/ValueConversions.h"
#include "engine/storage/TableFormats.h"
#include "engine/support/text/FormattedTexts.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

#include <cmath>
#include <utility>

namespace kartei {

namespace {

const std::int32_t LastDayNumber = 3652059; // 31 December 9999

TKarteiValueType TypeOf(const TKarteiFieldDefinition& field) {
    return {field.DataType, field.DataSize, field.DataDecimals};
}

// Returns false if the number is too large. The engine's own conversion would keep its low bits.
template <class T>
bool TryParseShort(std::string_view text, std::uint8_t* value) {
    std::int64_t number = 0;
    // Checks the range before the cast: 70000 for a dtWord field returns false instead of being
    // stored as 4464.
    if (!TryTextToInt(TrimText(text), number) || !std::in_range<T>(number)) return false;
    StoreValue(value, static_cast<T>(number));
    return true;
}

std::optional<std::string> MomentText(double timestamp, bool withDate, bool withTime,
                                      const TKarteiTextFormat& format) {
    // Rounds to whole milliseconds first, so that the day check sees the same moment that is
    // formatted below.
    const double days = std::floor(std::round(timestamp) / MSecsPerDay);
    // Negates the whole range so that NaN, which fails both comparisons, is rejected too.
    if (!(days >= 1 && days <= LastDayNumber)) return {};
    const TKarteiDateTime moment = TimestampToDateTime(std::round(timestamp));
    return (withDate ? DateToStrWithFormat(moment, format.DateFormat) : "") +
           (withDate && withTime ? " " : "") +
           (withTime ? TimeToStrWithFormat(moment, format.TimeFormat) : "");
}

} // namespace

bool TextToFieldValue(std::string_view text, const TKarteiFieldDefinition& field,
                      const TKarteiTextFormat& format, std::uint8_t* value) {
    // Clears the whole buffer, so that the bytes after a short value are zero and not left over
    // from an earlier one.
    std::memset(value, 0, ValueBufferSize);
    const int window = format.TwoDigitYearWindow;
    try {
        switch (field.DataType) {
        case dtDate:
            StoreValue(value,
                       DateTimeToDayNumber(StrToDateWithFormat(text, format.DateFormat, window)));
            return true;
        case dtTime:
            StoreValue(value, DateTimeToMSecsOfDay(StrToTimeWithFormat(text, format.TimeFormat)));
            return true;
        case dtTimestamp:
            StoreValue(value, DateTimeToTimestamp(StrToDateTimeWithFormat(
                                  text, format.DateFormat, format.TimeFormat, window)));
            return true;
        case dtFloat:
            StoreValue(value, StrToFloatWithDecimalChar(text, format.DecSeparator));
            return true;
        case dtBcd:
            StoreValue(value, CurrencyToBcd(field.DataDecimals,
                                            StrToCurrWithDecimalChar(text, format.DecSeparator)));
            return true;
        case dtSmallInt:
            return TryParseShort<std::int16_t>(text, value);
        case dtWord:
            return TryParseShort<std::uint16_t>(text, value);
        default:
            // Cuts longer text at MaxStringLength. The conversion then works in place, from string
            // to the field's type.
            text.copy(reinterpret_cast<char*>(value), MaxStringLength);
            return ConvertDataValue({dtString, ValueBufferSize}, value, TypeOf(field), 0);
        }
    } catch (const EConvertError&) {
        return false;
    }
}

std::optional<std::string> FieldValueToText(const std::uint8_t* value,
                                            const TKarteiFieldDefinition& field,
                                            const TKarteiTextFormat& format) {
    // A double, because the products below exceed 32 bits: 3652059 days are about 3.2e14
    // milliseconds.
    const double day = MSecsPerDay;
    switch (field.DataType) {
    case dtDate:
        return MomentText(LoadValue<std::int32_t>(value) * day, true, false, format);
    case dtTime:
        // Puts the time on a valid day only to pass the day check in MomentText. The date isn't
        // written.
        return MomentText(DayNumberOfZero * day + LoadValue<std::int32_t>(value), false, true,
                          format);
    case dtTimestamp:
        return MomentText(LoadValue<double>(value), true, true, format);
    case dtFloat:
        return FloatToStrWithDecimalChar(LoadValue<double>(value), format.DecSeparator);
    case dtBcd:
        return CurrToStrWithDecimalChar(BcdToCurrency(LoadValue<TKarteiBcd>(value)),
                                        format.DecSeparator);
    default:
        // Has one zero byte more than the largest value, so that a string that fills its field
        // still ends in a zero when it is returned.
        char text[ValueBufferSize + 1] = {};
        std::memcpy(text, value, field.DataSize);
        if (!ConvertDataValue(TypeOf(field), text, {dtString, ValueBufferSize}, 0)) return {};
        return text;
    }
}

} // namespace kartei
