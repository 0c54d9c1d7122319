#include "engine/support/FieldValues.h"

#include "base/Errors.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

namespace kartei {

namespace {

template <typename TValue>
TValue Read(const void* source) {
    TValue value;
    std::memcpy(&value, source, sizeof value); // fields may be unaligned
    return value;
}

template <typename TValue>
void WriteBigEndian(TValue value, void* dest) {
    auto* bytes = static_cast<std::uint8_t*>(dest);
    for (std::size_t i = sizeof value; i-- > 0; value = static_cast<TValue>(value >> 7 >> 1)) {
        bytes[i] = static_cast<std::uint8_t>(value);
    }
}

// Writes the text up to its terminator, then zeros to the end of the field.
void WriteTextKey(const char* source, char* dest, std::size_t size, bool caseInsensitive,
                  int locale) {
    const auto* end = static_cast<const char*>(std::memchr(source, 0, size));
    const std::size_t length = end ? static_cast<std::size_t>(end - source) : size;
    std::memcpy(dest, source, length);
    std::memset(dest + length, 0, size - length);
    if (caseInsensitive) UpperCaseLocale(locale, {dest, length});
}

bool IsWord(std::string_view text, const char* word) {
    return CompareTextNoCase(text, word) == 0;
}

bool IsInteger(std::string_view text, std::int64_t low, std::int64_t high) {
    std::int64_t value;
    return TryTextToInt(text, value) && value >= low && value <= high;
}

template <typename TFunction>
bool CanParse(TFunction function, std::string_view text) {
    try {
        function(text);
        return true;
    } catch (const EConvertError&) {
        return false;
    }
}

} // namespace

void ComputeDataSize(TKarteiFieldDefinition& field) {
    switch (field.DataType) {
    case dtString:
        field.DataSize = static_cast<std::uint16_t>(
            (field.SubType == subWideChar ? 2 * field.Length : field.Length) + 1);
        break;
    case dtBytes:
    case dtVarBytes:
        field.DataSize = field.Length;
        break;
    default:
        field.DataSize = static_cast<std::uint16_t>(
            field.DataType == dtBlob ? 8 : MaxDataSize(field.DataType, field.SubType));
    }
}

void ComputeDataDecimals(TKarteiFieldDefinition& field) {
    field.DataDecimals = field.Decimals;
}

int MaxDataSize(int dataType, int subType) {
    switch (dataType) {
    case dtString:
        return subType == subGUID ? 39 : ValueBufferSize;
    case dtBlob:
    case dtBytes:
    case dtVarBytes:
        return ValueBufferSize;
    case dtDate:
    case dtInteger:
    case dtTime:
        return 4;
    case dtBoolean:
    case dtSmallInt:
    case dtWord:
        return 2;
    case dtFloat:
    case dtTimestamp:
    case dtLargeInt:
        return 8;
    case dtBcd:
        return sizeof(TKarteiBcd);
    default:
        return 0;
    }
}

int KeyDataSize(const TKarteiFieldDefinition& field) {
    return field.DataType == dtBcd ? static_cast<int>(sizeof(TKarteiCurrency)) : field.DataSize;
}

void BuildKeyValue(const TKarteiFieldDefinition& field, const void* source, void* dest,
                   bool caseInsensitive, int locale) {
    char* value = static_cast<char*>(dest) + 1;
    switch (field.DataType) {
    case dtString:
        return WriteTextKey(static_cast<const char*>(source), value, field.DataSize,
                            caseInsensitive, locale);
    case dtDate:
    case dtInteger:
    case dtTime:
        return EncodeInt32Key(Read<std::int32_t>(source), value);
    case dtBoolean:
    case dtWord:
        return EncodeWordKey(Read<std::uint16_t>(source), value);
    case dtSmallInt:
        return EncodeInt16Key(Read<std::int16_t>(source), value);
    case dtFloat:
    case dtTimestamp:
        return EncodeDoubleKey(Read<double>(source), value);
    case dtBcd:
        return EncodeInt64Key(BcdToCurrency(Read<TKarteiBcd>(source)), value);
    case dtLargeInt:
        return EncodeInt64Key(Read<std::int64_t>(source), value);
    default:
        std::memcpy(value, source, field.DataSize);
    }
}

void EncodeInt16Key(std::int16_t value, void* dest) {
    WriteBigEndian(static_cast<std::uint16_t>(static_cast<std::uint16_t>(value) ^ 0x8000U), dest);
}

void EncodeWordKey(std::uint16_t value, void* dest) {
    WriteBigEndian(value, dest);
}

void EncodeInt32Key(std::int32_t value, void* dest) {
    WriteBigEndian(static_cast<std::uint32_t>(value) ^ 0x80000000U, dest);
}

void EncodeInt64Key(std::int64_t value, void* dest) {
    WriteBigEndian(static_cast<std::uint64_t>(value) ^ 1ULL << 63, dest);
}

void EncodeDoubleKey(double value, void* dest) {
    const auto bits = std::bit_cast<std::uint64_t>(value);
    WriteBigEndian(value < 0 ? ~bits : bits | 1ULL << 63, dest);
}

std::string FieldTypeText(int dataType, int subType, int size, int decimals) {
    const auto sized = [](const char* word, int length) {
        return word + ("(" + std::to_string(length)) + ")";
    };
    switch (dataType) {
    case dtString:
        return subType == subGUID        ? "GUID"
               : subType == subFixedChar ? sized("CHAR", size - 1)
               : subType == subWideChar  ? sized("WIDECHAR", size - 1)
                                         : sized("VARCHAR", size - 1);
    case dtDate:
        return "DATE";
    case dtBlob:
        return subType == subMemo ? "MEMO" : subType == subGraphic ? "GRAPHIC" : "BLOB";
    case dtBoolean:
        return "BOOLEAN";
    case dtSmallInt:
        return "SMALLINT";
    case dtInteger:
        return subType == subAutoInc ? "AUTOINC" : "INTEGER";
    case dtFloat:
        return subType == subMoney ? "MONEY" : "FLOAT";
    case dtBcd:
        return "DECIMAL(0," + std::to_string(decimals) + ")";
    case dtBytes:
        return sized("BYTES", size);
    case dtTime:
        return "TIME";
    case dtTimestamp:
        return "TIMESTAMP";
    case dtWord:
        return "WORD";
    case dtVarBytes:
        return sized("VARBYTES", size);
    case dtLargeInt:
        return "LARGEINT";
    default:
        return "";
    }
}

bool IsValidValueText(std::string_view text, int dataType) {
    if (text.empty()) return true;
    switch (dataType) {
    case dtBlob:
        return false;
    case dtBoolean:
        return CanParse(AnsiStrToBoolean, text);
    case dtSmallInt:
        return IsInteger(text, INT16_MIN, INT16_MAX);
    case dtInteger:
        return IsInteger(text, INT32_MIN, INT32_MAX);
    case dtWord:
        return IsInteger(text, 0, UINT16_MAX);
    case dtLargeInt:
        return IsInteger(text, INT64_MIN, INT64_MAX);
    case dtFloat:
        return CanParse(AnsiStrToFloat, text);
    case dtBcd:
        return CanParse(AnsiStrToCurr, text);
    case dtDate:
        return IsWord(text, "CURRENT_DATE") || CanParse(AnsiStrToDate, text);
    case dtTime:
        return IsWord(text, "CURRENT_TIME") || CanParse(AnsiStrToTime, text);
    case dtTimestamp:
        return IsWord(text, "CURRENT_TIMESTAMP") || IsWord(text, "CURRENT_DATE") ||
               IsWord(text, "CURRENT_TIME") || CanParse(AnsiStrToDateTime, text);
    default:
        return true;
    }
}

} // namespace kartei
