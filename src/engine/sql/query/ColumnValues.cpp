/*
 * Writes the value of an expression into a field of a record, converting it where the types
 * differ. PutColumnValue() takes one of three ways: BLOB fields get their content through the
 * cursor's BLOB functions, values that already fit are written as they are, and the others are
 * converted in a local buffer. The buffer reaches the record only after all checks, so a failed
 * conversion leaves the field unchanged.
 */
#include "engine/sql/query/ColumnValues.h"

#include "engine/expression/ValueConversions.h"
#include "engine/support/Decimals.h"

#include <algorithm>

namespace kartei {

void CopyFieldType(TKarteiExprToken& token, const TKarteiFieldDefinition& field) {
    token.SetType(field.DataType, field.SubType, field.DataSize);
    token.DataDecimals = field.DataDecimals;
}

TKarteiExprTokenPtr NewColumnToken(const TKarteiFieldDefinition& field, int fieldNumber) {
    auto column = std::make_unique<TKarteiExprToken>();
    column->TokenType = etFIELD;
    column->TokenLiteral = column->FieldName = field.FieldName.Str();
    column->FieldNumber = static_cast<std::uint16_t>(fieldNumber);
    CopyFieldType(*column, field);
    return column;
}

bool IsTextValue(const TKarteiExprToken& value) {
    return value.DataType == dtString || (value.DataType == dtBlob && value.SubType == subMemo);
}

// The result points into the value's own buffer and must not outlive it.
std::string_view ValueAsBlobContent(const TKarteiExprToken& value) {
    if (value.IsNull) return {};
    if (value.DataType == dtString) return value.Value.Text();
    const std::string_view bytes(value.Value.Data(), static_cast<std::size_t>(value.DataSize()));
    // Cuts the zeros at the end of a memo: "ab" with two zeros ends at position 1, so 2 bytes
    // remain. If there are only zeros, npos + 1 is 0 and the result is empty. Other BLOBs keep
    // theirs, which may be data.
    return IsTextValue(value) ? bytes.substr(0, bytes.find_last_not_of('\0') + 1) : bytes;
}

static void PutBlobValue(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                         std::string_view content) {
    // Without old and new content there is nothing to clear, so no BLOB is opened.
    if (content.empty() && !cursor.GetPhysicalField(fieldNum, record, nullptr)) return;
    cursor.OpenBlob(fieldNum, record, bmReadWrite, fnStored, true);
    // Without this, the end of a longer old content would remain behind a shorter new one.
    cursor.TruncateBlob(fieldNum, record, 0, fnStored);
    cursor.PutBlob(fieldNum, record, 0, content.data(), static_cast<int>(content.size()), fnStored);
}

// Returns whether the conversion to a smaller type has cut an integer: 70000 would become 4464.
static bool IsCutNumber(const TKarteiExprToken& value, int dataType, const std::uint8_t* converted,
                        int localeID) {
    static const TKarteiDataTypeSet narrow = {dtSmallInt, dtWord, dtInteger};
    static const TKarteiDataTypeSet numbers =
        narrow | TKarteiDataTypeSet{dtLargeInt, dtFloat, dtBcd};
    // Only a different numeric type can be cut, and only by one of the narrow types.
    if (value.DataType == dataType || !narrow.Contains(dataType) ||
        !numbers.Contains(value.DataType))
        return false;
    // ConvertDataValue() overwrites its buffer, so the value is converted a second time from a
    // copy, now to 64 bits. For 70000 in a dtSmallInt field, 70000 is compared with 4464.
    std::uint8_t whole[ValueBufferSize] = {};
    std::copy_n(value.Value.Data(), value.DataSize(), whole);
    ConvertDataValue({value.DataType, value.DataSize(), value.DataDecimals}, whole,
                     {dtLargeInt, sizeof(std::int64_t), 0}, localeID);
    return LoadValue<std::int64_t>(whole) != GetIntegerFromBuffer(dataType, converted);
}

bool PutColumnValue(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                    const TKarteiExprToken& value, int localeID) {
    const TKarteiFieldDefinition& field = cursor.GetPhysicalFieldDefinition(fieldNum);
    if (field.DataType == dtBlob) {
        PutBlobValue(cursor, fieldNum, record, ValueAsBlobContent(value));
        return true;
    }
    // dtFloat and dtBcd are missing here on purpose: even values of the field's own type must pass
    // through the normalization below, or equal numbers could be stored as different bytes.
    static const TKarteiDataTypeSet unconverted = {dtSmallInt, dtWord, dtInteger, dtLargeInt,
                                                   dtBoolean,  dtDate, dtTime,    dtTimestamp};
    if (value.IsNull || (field.DataType == dtString && IsTextValue(value)) ||
        (value.DataType == field.DataType && unconverted.Contains(field.DataType))) {
        cursor.PutPhysicalField(fieldNum, record, value.IsNull ? nullptr : value.Value.Data());
        return true;
    }

    std::uint8_t buffer[ValueBufferSize] = {};
    const int size = std::min(value.DataSize(), MaxStringLength);
    std::copy_n(value.Value.Data(), size, buffer);
    // The order matters: IsCutNumber() reads the converted number from the buffer.
    if (!ConvertDataValue({value.DataType, size, value.DataDecimals}, buffer,
                          {field.DataType, field.DataSize, field.DataDecimals}, localeID) ||
        IsCutNumber(value, field.DataType, buffer, localeID))
        return false;
    if (field.DataType == dtBcd) {
        // Rounds to the decimals of the field: with 2 decimals, 1.234 is stored as 1.23.
        const TKarteiCurrency number = BcdToCurrency(LoadValue<TKarteiBcd>(buffer));
        StoreValue(buffer,
                   CurrencyToBcd(field.DataDecimals, RoundBcdDecimals(field.DataDecimals, number)));
    }
    // Replaces -0 by 0.
    if (field.DataType == dtFloat && LoadValue<double>(buffer) == 0) StoreValue(buffer, 0.0);
    cursor.PutPhysicalField(fieldNum, record, buffer);
    return true;
}

} // namespace kartei
