#include "engine/expression/ValueConversions.h"

#include "base/Errors.h"
#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "engine/support/text/LocaleSettings.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>

namespace kartei {

namespace {

constexpr std::int32_t LastDayNumber = 3652059; // 31 December 9999

template <class T>
T Read(const void* buffer) {
    T value;
    std::memcpy(&value, buffer, sizeof value);
    return value;
}

template <class T>
void Write(void* buffer, const std::type_identity_t<T>& value) {
    std::memcpy(buffer, &value, sizeof value);
}

const std::string& DecimalSeparator(int localeID) {
    thread_local int last = 0;
    thread_local std::string separator = ".";
    if (localeID != last) {
        separator = GetDefaultLocaleSettings(localeID).DecimalSeparator;
        last = localeID;
    }
    return separator;
}

// Writes all decimals, even if they are zeros.
std::string BcdText(TKarteiCurrency value, int decimals, const std::string& separator) {
    std::string text = CurrToAnsiStr(RoundBcdDecimals(decimals, value));
    std::size_t point = text.find('.');
    if (point == std::string::npos) point = text.size();
    if (decimals <= 0) return text;
    text.resize(point + 1 + static_cast<std::size_t>(decimals), '0');
    return text.replace(point, 1, separator);
}

std::optional<TKarteiCurrency> ParseBcd(std::string_view text, const std::string& separator) {
    std::string plain(text);
    if (separator != ".") {
        if (plain.find('.') != std::string::npos) return {};
        const std::size_t point = plain.find(separator);
        if (point != std::string::npos) plain.replace(point, separator.size(), ".");
    }
    try {
        return AnsiStrToCurr(plain);
    } catch (const EConvertError&) {
        return {};
    }
}

std::optional<std::int64_t> Truncated(double value) {
    constexpr double end = 9223372036854775808.0; // 2^63
    if (!(value >= -end && value < end)) return {};
    return static_cast<std::int64_t>(value);
}

std::optional<TKarteiCurrency> ToCurrency(std::int64_t value) {
    if (value > INT64_MAX / CurrencyUnit || value < INT64_MIN / CurrencyUnit) return {};
    return value * CurrencyUnit;
}

// A conversion in progress. Its functions return false if the target type has no such value.
struct TConversion {
    const TKarteiValueType& Source;
    const TKarteiValueType& Target;
    char* Buffer;
    int LocaleID;

    std::string_view Text() const {
        const auto room = static_cast<std::size_t>(std::max(Source.DataSize, 0));
        return {Buffer, strnlen(Buffer, room)};
    }

    bool WriteText(std::string_view text) const {
        text = text.substr(0, static_cast<std::size_t>(std::max(Target.DataSize - 1, 0)));
        text.copy(Buffer, text.size());
        Buffer[text.size()] = 0;
        return true;
    }

    // Writes a whole number. If it is too large for the target type, only its low bits are stored.
    bool WriteWhole(const std::optional<std::int64_t>& value) const {
        if (!value) return false;
        const auto size = Target.DataType == dtLargeInt ? 8 : Target.DataType == dtInteger ? 4 : 2;
        std::memcpy(Buffer, &*value, static_cast<std::size_t>(size));
        return true;
    }

    bool WriteBcd(const std::optional<TKarteiCurrency>& value) const {
        if (!value) return false;
        Write<TKarteiBcd>(Buffer, CurrencyToBcd(Target.DataDecimals, *value));
        return true;
    }

    std::int64_t Whole() const {
        switch (Source.DataType) {
        case dtBoolean:
            return Read<std::uint16_t>(Buffer) != 0;
        case dtLargeInt:
            return Read<std::int64_t>(Buffer);
        default:
            return GetIntegerFromBuffer(Source.DataType, Buffer);
        }
    }

    TKarteiCurrency Bcd() const { return BcdToCurrency(Read<TKarteiBcd>(Buffer)); }
};

// `text` may point into `buffer`.
bool TextToDateTimeValue(std::string_view text, void* buffer, int dataType) {
    TKarteiDateTime value = 0;
    bool isValid = true;
    try {
        if (dataType == dtDate) value = AnsiStrToDate(text);
        if (dataType == dtTime) value = AnsiStrToTime(text);
        if (dataType == dtTimestamp) value = AnsiStrToDateTime(text);
    } catch (const EConvertError&) {
        isValid = false;
    }
    if (dataType == dtDate) Write<std::int32_t>(buffer, DateTimeToDayNumber(value));
    if (dataType == dtTime) Write<std::int32_t>(buffer, DateTimeToMSecsOfDay(value));
    if (dataType == dtTimestamp) Write<double>(buffer, DateTimeToTimestamp(value));
    return isValid;
}

bool TextToDateTime(TConversion& c) {
    return TextToDateTimeValue(c.Text(), c.Buffer, c.Target.DataType);
}

bool TextToBoolean(TConversion& c) {
    try {
        Write<std::uint16_t>(c.Buffer, AnsiStrToBoolean(c.Text()));
        return true;
    } catch (const EConvertError&) {
        return false;
    }
}

bool TextToWhole(TConversion& c) {
    std::int64_t value;
    if (!TryTextToInt(TrimText(c.Text()), value)) return false;
    const bool fits = value >= INT32_MIN && value <= INT32_MAX;
    return (fits || c.Target.DataType == dtLargeInt) && c.WriteWhole(value);
}

bool TextToFloat(TConversion& c) {
    try {
        Write<double>(c.Buffer, AnsiStrToFloat(c.Text()));
        return true;
    } catch (const EConvertError&) {
        return false;
    }
}

bool TextToBcd(TConversion& c) {
    return c.WriteBcd(ParseBcd(c.Text(), DecimalSeparator(c.LocaleID)));
}

bool DateToText(TConversion& c) {
    const auto day = Read<std::int32_t>(c.Buffer);
    if (day < 1 || day > LastDayNumber) return false;
    return c.WriteText(DateToAnsiStr(DayNumberToDateTime(day)));
}

bool DateToTimestamp(TConversion& c) {
    Write<double>(c.Buffer, static_cast<double>(Read<std::int32_t>(c.Buffer) * MSecsPerDay));
    return true;
}

bool TimeToText(TConversion& c) {
    const auto msecs = Read<std::int32_t>(c.Buffer);
    if (msecs < 0 || msecs >= MSecsPerDay) return false;
    return c.WriteText(TimeToAnsiStr(MSecsOfDayToDateTime(msecs), true));
}

bool TimeToTimestampOfToday(TConversion& c) {
    const auto msecs = Read<std::int32_t>(c.Buffer);
    if (msecs < 0 || msecs >= MSecsPerDay) return false;
    Write<double>(c.Buffer, static_cast<double>(DateTimeToDayNumber(Now()) * MSecsPerDay + msecs));
    return true;
}

bool TimestampToOther(TConversion& c) {
    const double timestamp = std::nearbyint(Read<double>(c.Buffer));
    if (!(timestamp >= double(MSecsPerDay) &&
          timestamp < double((LastDayNumber + 1) * MSecsPerDay))) {
        return false;
    }
    const auto msecs = static_cast<std::int64_t>(timestamp);
    if (c.Target.DataType == dtString) {
        return c.WriteText(DateTimeToAnsiStr(TimestampToDateTime(timestamp), true));
    }
    Write<std::int32_t>(c.Buffer, static_cast<std::int32_t>(c.Target.DataType == dtDate
                                                                ? msecs / MSecsPerDay
                                                                : msecs % MSecsPerDay));
    return true;
}

bool BooleanToText(TConversion& c) {
    return c.WriteText(BooleanToAnsiStr(c.Whole() != 0));
}

bool WholeToText(TConversion& c) {
    return c.WriteText(std::to_string(c.Whole()));
}

// Writes True as -1 (all bits are set), and False as 0.
bool NumberToBoolean(TConversion& c) {
    const bool value = c.Source.DataType == dtFloat ? Read<double>(c.Buffer) != 0
                       : c.Source.DataType == dtBcd ? c.Bcd() != 0
                                                    : c.Whole() != 0;
    Write<std::int16_t>(c.Buffer, value ? -1 : 0);
    return true;
}

bool WholeToWhole(TConversion& c) {
    return c.WriteWhole(c.Whole());
}

bool WholeToFloat(TConversion& c) {
    Write<double>(c.Buffer, static_cast<double>(c.Whole()));
    return true;
}

bool WholeToBcd(TConversion& c) {
    return c.WriteBcd(ToCurrency(c.Whole()));
}

bool FloatToText(TConversion& c) {
    return c.WriteText(ExtendedToAnsiStr(Read<double>(c.Buffer)));
}

bool FloatToWhole(TConversion& c) {
    return c.WriteWhole(Truncated(Read<double>(c.Buffer)));
}

bool FloatToBcd(TConversion& c) {
    return c.WriteBcd(Truncated(std::nearbyint(Read<double>(c.Buffer) * CurrencyUnit)));
}

bool BcdToText(TConversion& c) {
    return c.WriteText(BcdText(c.Bcd(), c.Source.DataDecimals, DecimalSeparator(c.LocaleID)));
}

bool BcdToWhole(TConversion& c) {
    return c.WriteWhole(c.Bcd() / CurrencyUnit);
}

bool BcdToFloat(TConversion& c) {
    Write<double>(c.Buffer, static_cast<double>(c.Bcd()) / CurrencyUnit);
    return true;
}

// Keeps the bytes. If the target is longer, it ends with zeros.
bool ToBytes(TConversion& c) {
    if (c.Target.DataSize > c.Source.DataSize) {
        std::memset(c.Buffer + c.Source.DataSize, 0,
                    static_cast<std::size_t>(c.Target.DataSize - c.Source.DataSize));
    }
    return true;
}

bool BytesToOther(TConversion& c) {
    if (c.Target.DataType == dtBlob) return false;
    if (c.Target.DataSize > 0 && c.Target.DataSize < c.Source.DataSize) {
        c.Buffer[c.Target.DataSize - 1] = 0;
        return true;
    }
    return ToBytes(c);
}

const TKarteiDataTypeSet bytes{dtBytes, dtVarBytes};
const TKarteiDataTypeSet wholes{dtSmallInt, dtInteger, dtWord, dtLargeInt};

const struct {
    TKarteiDataTypeSet Source;
    TKarteiDataTypeSet Target;
    bool (*Convert)(TConversion& c);
} conversions[] = {
    {{dtString}, {dtDate, dtTime, dtTimestamp}, TextToDateTime},
    {{dtString}, {dtBoolean}, TextToBoolean},
    {{dtString}, wholes, TextToWhole},
    {{dtString}, {dtFloat}, TextToFloat},
    {{dtString}, {dtBcd}, TextToBcd},
    {{dtDate}, {dtString}, DateToText},
    {{dtDate}, {dtTimestamp}, DateToTimestamp},
    {{dtBoolean}, {dtString}, BooleanToText},
    {wholes, {dtString}, WholeToText},
    {wholes | TKarteiDataTypeSet{dtFloat, dtBcd}, {dtBoolean}, NumberToBoolean},
    {wholes | TKarteiDataTypeSet{dtBoolean}, wholes, WholeToWhole},
    {wholes | TKarteiDataTypeSet{dtBoolean}, {dtFloat}, WholeToFloat},
    {wholes | TKarteiDataTypeSet{dtBoolean}, {dtBcd}, WholeToBcd},
    {{dtFloat}, {dtString}, FloatToText},
    {{dtFloat}, wholes, FloatToWhole},
    {{dtFloat}, {dtBcd}, FloatToBcd},
    {{dtBcd}, {dtString}, BcdToText},
    {{dtBcd}, wholes, BcdToWhole},
    {{dtBcd}, {dtFloat}, BcdToFloat},
    {{dtTime}, {dtString}, TimeToText},
    {{dtTime}, {dtTimestamp}, TimeToTimestampOfToday},
    {{dtTimestamp}, {dtString, dtDate, dtTime}, TimestampToOther},
    {bytes, TKarteiDataTypeSet::AllBut({}), BytesToOther},
    {TKarteiDataTypeSet::AllBut({}), bytes, ToBytes},
};

// Returns the value's bytes. A text includes its closing zero, even if DataSize doesn't.
std::string_view SourceBytes(const TKarteiExprToken& source) {
    const auto size = static_cast<std::size_t>(source.DataSize());
    const bool isText =
        source.DataType == dtString || (source.DataType == dtBlob && source.SubType == subMemo);
    return {source.Value.Data(), isText ? std::max(size, source.Value.Text().size() + 1) : size};
}

// Copies as many bytes as fit into the result, and fills the rest with zeros.
void AssignBytes(TKarteiExprToken& result, const TKarteiExprToken& source) {
    const bool isText = result.DataType == dtString;
    if (source.DataType == dtBlob && !isText && !bytes.Contains(result.DataType)) {
        return AssignNull(result);
    }
    const auto size = static_cast<std::size_t>(result.DataSize());
    const std::size_t copied = SourceBytes(source).copy(result.Value.Data(), size);
    std::memset(result.Value.Data() + copied, 0, size - copied);
    if (isText && size > 0) result.Value.Data()[size - 1] = 0;
}

void AssignConverted(TKarteiExprToken& result, const TKarteiExprToken& source, int localeID) {
    const std::string_view value = SourceBytes(source);
    const int size = static_cast<int>(value.size());
    if (size > result.Value.Size()) result.Value.Resize(size);
    value.copy(result.Value.Data(), value.size());
    if (!ConvertDataValue({source.DataType, size, source.DataDecimals}, result.Value.Data(),
                          {result.DataType, result.DataSize(), result.DataDecimals}, localeID)) {
        AssignNull(result);
    }
}

void AssignToBlob(TKarteiExprToken& result, const TKarteiExprToken& source, int localeID) {
    static const TKarteiDataTypeSet raw = bytes | TKarteiDataTypeSet{dtString, dtBlob};
    const bool isMemo = result.SubType == subMemo;
    if (isMemo && !raw.Contains(source.DataType)) {
        TKarteiExprToken text;
        text.SetType(dtString, subNone, ValueBufferSize);
        AssignConverted(text, source, localeID);
        return text.IsNull ? AssignNull(result) : result.SetText(text.Value.Text());
    }
    const std::string_view value = SourceBytes(source);
    const bool needsZero = isMemo && source.DataType != dtString && source.SubType != subMemo;
    result.SetDataSize(static_cast<std::int64_t>(value.size()) + needsZero);
    value.copy(result.Value.Data(), value.size());
    if (isMemo && result.DataSize() > 0) result.Value.Data()[result.DataSize() - 1] = 0;
}

} // namespace

bool ConvertDataValue(const TKarteiValueType& source, void* buffer, const TKarteiValueType& target,
                      int localeID) {
    TConversion c{source, target, static_cast<char*>(buffer), localeID};
    if (source.DataType == target.DataType) {
        if (source.DataType == dtString && target.DataSize > 0 &&
            target.DataSize < source.DataSize) {
            c.Buffer[target.DataSize - 1] = 0;
        }
        return true;
    }
    if (source.DataType == dtBlob) return true;

    const auto* found =
        std::find_if(std::begin(conversions), std::end(conversions), [&](const auto& conversion) {
            return conversion.Source.Contains(source.DataType) &&
                   conversion.Target.Contains(target.DataType);
        });
    if (found != std::end(conversions) && found->Convert(c)) return true;
    if (found == std::end(conversions) || found->Convert != TextToDateTime) {
        std::memset(buffer, 0, static_cast<std::size_t>(std::max(target.DataSize, 0)));
    }
    return false;
}

void AssignExprValue(TKarteiExprToken& result, const TKarteiExprToken& source, int localeID) {
    result.IsNull = false;
    if (source.IsNull) {
        AssignNull(result);
    } else if (result.DataType == dtBlob) {
        AssignToBlob(result, source, localeID);
    } else if (source.DataType == result.DataType || source.DataType == dtBlob) {
        AssignBytes(result, source);
    } else {
        AssignConverted(result, source, localeID);
    }
    if (result.DataType == dtBoolean) {
        result.Value.Put<std::uint16_t>(NormalizeWordBool(result.Value.Get<std::uint16_t>()));
    }
}

void AssignNull(TKarteiExprToken& result) {
    if (result.DataType == dtBlob) result.SetDataSize(1);
    result.IsNull = true;
    std::memset(result.Value.Data(), 0, static_cast<std::size_t>(result.DataSize()));
}

bool SQLTextToDateTimeValue(void* buffer, int dataType) {
    return TextToDateTimeValue(static_cast<const char*>(buffer), buffer, dataType);
}

std::int32_t GetIntegerFromBuffer(int dataType, const void* buffer) {
    switch (dataType) {
    case dtSmallInt:
        return Read<std::int16_t>(buffer);
    case dtInteger:
    case dtLargeInt:
        return Read<std::int32_t>(buffer);
    case dtWord:
        return Read<std::uint16_t>(buffer);
    default:
        return 0;
    }
}

double GetFloatFromBuffer(int dataType, const void* buffer) {
    switch (dataType) {
    case dtFloat:
        return Read<double>(buffer);
    case dtBcd:
        return static_cast<double>(BcdToCurrency(Read<TKarteiBcd>(buffer))) / CurrencyUnit;
    case dtLargeInt:
        return static_cast<double>(Read<std::int64_t>(buffer));
    default:
        return GetIntegerFromBuffer(dataType, buffer);
    }
}

} // namespace kartei
