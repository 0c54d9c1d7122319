#include "engine/cursor/FieldRules.h"

#include "engine/storage/TableFormats.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

#include <cmath>
#include <cstring>

namespace kartei {

static TKarteiDateTime DateOf(TKarteiDateTime value) {
    return std::trunc(value);
}

static TKarteiDateTime DateFromText(std::string_view text) {
    return SameName(text, "CURRENT_DATE") ? DateOf(Now()) : AnsiStrToDate(text);
}

static TKarteiDateTime TimeFromText(std::string_view text) {
    if (!SameName(text, "CURRENT_TIME")) return AnsiStrToTime(text);
    const TKarteiDateTime now = Now();
    return now - DateOf(now);
}

static TKarteiDateTime TimestampFromText(std::string_view text) {
    if (SameName(text, "CURRENT_TIMESTAMP")) return Now();
    if (SameName(text, "CURRENT_DATE")) return DateFromText(text);
    if (SameName(text, "CURRENT_TIME")) return TimeFromText(text);
    return AnsiStrToDateTime(text);
}

void GetDefaultValue(const TKarteiFieldDefinition& field, std::uint8_t* value) {
    const std::string_view text = field.Default;
    std::memset(value, 0, ValueBufferSize);
    switch (field.DataType) {
    case dtString:
        if (SameName(text, "CURRENT_GUID"))
            NewGUIDText().copy(reinterpret_cast<char*>(value), ValueBufferSize - 1);
        else
            text.copy(reinterpret_cast<char*>(value), ValueBufferSize - 1);
        break;
    case dtDate:
        StoreValue(value, DateTimeToDayNumber(DateFromText(text)));
        break;
    case dtBoolean:
        StoreValue<std::int16_t>(value, AnsiStrToBoolean(text));
        break;
    case dtSmallInt:
    case dtWord:
        StoreValue(value, static_cast<std::int16_t>(TextToInt(text)));
        break;
    case dtInteger:
        StoreValue(value, TextToInt(text));
        break;
    case dtFloat:
        StoreValue(value, AnsiStrToFloat(text));
        break;
    case dtBcd:
        StoreValue(value, CurrencyToBcd(field.DataDecimals, AnsiStrToCurr(text)));
        break;
    case dtTime:
        StoreValue(value, DateTimeToMSecsOfDay(TimeFromText(text)));
        break;
    case dtTimestamp:
        StoreValue(value, DateTimeToTimestamp(TimestampFromText(text)));
        break;
    case dtLargeInt:
        StoreValue(value, TextToInt64(text));
        break;
    default:
        break; // the value stays zero
    }
}

template <class T>
static int Compare(T a, T b) {
    return a < b ? -1 : a > b;
}

int CompareWithLimit(const TKarteiFieldDefinition& field, const std::uint8_t* value,
                     std::string_view limit, int localeID) {
    switch (field.DataType) {
    case dtString:
        return CompareStringsLocale(localeID, reinterpret_cast<const char*>(value), limit, false);
    case dtDate:
        return Compare(LoadValue<std::int32_t>(value), DateTimeToDayNumber(DateFromText(limit)));
    case dtBoolean: // True sorts before False: True was once stored as -1
        return Compare(!LoadValue<std::int16_t>(value), !AnsiStrToBoolean(limit));
    case dtSmallInt:
        return Compare<std::int32_t>(LoadValue<std::int16_t>(value), TextToInt(limit));
    case dtWord:
        return Compare<std::int32_t>(LoadValue<std::uint16_t>(value), TextToInt(limit));
    case dtInteger:
        return Compare(LoadValue<std::int32_t>(value), TextToInt(limit));
    case dtFloat:
        return Compare(LoadValue<double>(value), AnsiStrToFloat(limit));
    case dtBcd:
        return Compare(BcdToCurrency(LoadValue<TKarteiBcd>(value)), AnsiStrToCurr(limit));
    case dtTime:
        return Compare(LoadValue<std::int32_t>(value), DateTimeToMSecsOfDay(TimeFromText(limit)));
    case dtTimestamp:
        return Compare(LoadValue<double>(value), DateTimeToTimestamp(TimestampFromText(limit)));
    case dtLargeInt:
        return Compare(LoadValue<std::int64_t>(value), TextToInt64(limit));
    default:
        return 0;
    }
}

} // namespace kartei
