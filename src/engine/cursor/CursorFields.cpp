/*
 * Reads and writes field values in record buffers, evaluates computed fields, and finds and places
 * field definitions. A getter or setter turns a field number into a definition, and ReadValue or
 * WriteValue then works at its offset, where a flag byte comes before the data. A write to a
 * stored field ends in CalcExpressionFields, which reads stored fields into expression tokens and
 * writes the results behind the stored record. PlaceExpressionFields has to set those offsets and
 * the buffer sizes first, so both ways of setting a field mapping call it.
 */
#include "engine/cursor/Cursor.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/cursor/TableStructure.h"
#include "engine/expression/Evaluation.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cstring>

namespace kartei {

// Record ID and hash are in the record's header. They have no null flag and can't be written.
static bool IsHeaderField(const TKarteiFieldDefinition& field) {
    return field.FieldNum == RecordIDFieldNum || field.FieldNum == RecordHashFieldNum;
}

// Reading

static bool ReadValue(const TKarteiFieldDefinition& field, const std::uint8_t* record,
                      void* value) {
    const bool isHeaderField = IsHeaderField(field);
    // Skips the flag byte, which header fields don't have. A field at offset 20 has its flag in
    // byte 20 and its data from byte 21.
    const std::uint8_t* stored = record + field.Offset + (isHeaderField ? 0 : 1);
    // Copies the bytes even if the field is null, so `value` has to hold DataSize bytes, or 4 for
    // a BLOB, whatever the result. A null `value` just asks for the flag.
    if (value) std::memcpy(value, stored, field.DataType == dtBlob ? 4 : field.DataSize);
    return isHeaderField || stored[-1] == 1;
}

bool TKarteiCursor::GetField(int fieldNum, const std::uint8_t* record, void* value) const {
    return ReadValue(GetFieldDefinition(fieldNum), record, value);
}

bool TKarteiCursor::GetPhysicalField(int fieldNum, const std::uint8_t* record, void* value) const {
    return ReadValue(GetPhysicalFieldDefinition(fieldNum), record, value);
}

// Writing

// `text` may point to the field itself. The last byte of the field always stays zero.
static void WriteText(const TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                      const char* text, std::uint8_t* stored) {
    // Leaves room for the zero byte: with a DataSize of 11, at most 10 characters are taken and
    // the rest is cut off without an error.
    std::size_t length = strnlen(text, field.DataSize - 1);
    // Trailing spaces go unless the field is of fixed length or the cursor suppresses trimming. So
    // "ab  " is stored as "ab", and a text of spaces becomes empty and therefore null.
    if (field.SubType != subFixedChar && !cursor.SuppressFieldTrimming)
        while (length > 0 && text[length - 1] == ' ') length--;
    char* const value = reinterpret_cast<char*>(stored) + 1;
    // The text has to be moved before the rest is cleared, since both may be the same memory. With
    // a DataSize of 11 and 3 characters, the next line then clears the last 8 bytes.
    std::memmove(value, text, length);
    std::memset(value + length, 0, field.DataSize - length);
    if (field.CharCase == fcLowerCase) LowerCaseLocale(cursor.LocaleID(), {value, length});
    if (field.CharCase == fcUpperCase) UpperCaseLocale(cursor.LocaleID(), {value, length});
    *stored = length > 0;
}

// Sets the flag along with the value. A null `value` makes the field null, and a write to a header
// field is silently ignored.
static void WriteValue(const TKarteiCursor& cursor, const TKarteiFieldDefinition& field,
                       std::uint8_t* record, const void* value, bool blobEmpty) {
    if (IsHeaderField(field)) return;
    std::uint8_t* const stored = record + field.Offset;
    if (!value) {
        // For a BLOB, clears just the flag. The block number and signature stay in the record.
        std::memset(stored, 0, field.DataType == dtBlob ? 1 : field.DataSize + 1);
        return;
    }
    switch (field.DataType) {
    case dtString:
        return WriteText(cursor, field, static_cast<const char*>(value), stored);
    case dtBlob:
        std::memmove(stored + 1, value, 4);
        // The flag follows blobEmpty only while the block number is negative. With a number from 0
        // up it stays as it was, and ResetBlobNull can set it.
        if (LoadValue<std::int32_t>(stored + 1) < 0) *stored = !blobEmpty;
        return;
    case dtBoolean: {
        const auto flag = LoadValue<std::uint16_t>(static_cast<const std::uint8_t*>(value));
        // Any nonzero input is stored as 1, so that equal truth values have equal bytes.
        StoreValue<std::uint16_t>(stored + 1, flag != 0);
        break;
    }
    default:
        std::memmove(stored + 1, value, field.DataSize);
    }
    *stored = 1;
}

void TKarteiCursor::PutField(int fieldNum, std::uint8_t* record, const void* value,
                             bool writeToExpressions, bool blobEmpty) {
    const TKarteiFieldDefinition& field = GetFieldDefinition(fieldNum);
    // Computed fields ignore ordinary writes. A caller has to pass writeToExpressions to set one,
    // and the others aren't recalculated then.
    if (field.ExpressionField && !writeToExpressions) return;
    WriteValue(*this, field, record, value, blobEmpty);
    if (!field.ExpressionField) CalcExpressionFields(record);
}

void TKarteiCursor::PutPhysicalField(int fieldNum, std::uint8_t* record, const void* value,
                                     bool blobEmpty) {
    // Takes the number of a stored field, so there is no check for computed ones. The computed
    // fields are brought up to date afterwards, as their expressions may read this field.
    WriteValue(*this, GetPhysicalFieldDefinition(fieldNum), record, value, blobEmpty);
    CalcExpressionFields(record);
}

// A BLOB field has a null flag, the number of the first block (4 bytes) and the signature.
static const int SignatureOffset = 5;

int TKarteiCursor::GetBlobSignature(int fieldNum, const std::uint8_t* record,
                                    TKarteiNumbering numbering) const {
    // Reads past the flag and the 4 bytes of the block number. For a field at offset 30, the
    // signature is in bytes 35 to 38.
    return LoadValue<std::int32_t>(record + GetFieldDefinition(fieldNum, numbering).Offset +
                                   SignatureOffset);
}

void TKarteiCursor::PutBlobSignature(int fieldNum, std::uint8_t* record, int signature,
                                     TKarteiNumbering numbering) {
    StoreValue<std::int32_t>(
        record + GetFieldDefinition(fieldNum, numbering).Offset + SignatureOffset, signature);
}

void TKarteiCursor::ResetBlobNull(int fieldNum, std::uint8_t* record, TKarteiNumbering numbering) {
    // Marks the BLOB as not null without touching its block number or signature, and without
    // recalculating computed fields.
    record[GetFieldDefinition(fieldNum, numbering).Offset] = 1;
}

// Computed fields

void SetFieldExpressions(TKarteiCursor& cursor,
                         std::vector<std::shared_ptr<TKarteiExprToken>> expressions) {
    cursor.FFieldExpressions = std::move(expressions);
}

const TKarteiExprToken* FieldExpression(const TKarteiCursor& cursor,
                                        const TKarteiFieldDefinition& field) {
    // ExpressionTokens is a position in FFieldExpressions that counts from 1. A negative number
    // turns into a huge one by the cast, so the upper bound rejects it too.
    const auto number = static_cast<std::size_t>(field.ExpressionTokens);
    if (!field.ExpressionField || number < 1 || number > cursor.FFieldExpressions.size())
        return nullptr;
    return cursor.FFieldExpressions[number - 1].get();
}

// Does nothing while it is already running: an expression can call the application, which can use
// this cursor.
void TKarteiCursor::CalcExpressionFields(std::uint8_t* record) {
    if (!FHasExpressionFields || FCalculatingFields) return;
    FCalculatingFields = true;
    // Resets the flag even if an expression throws. Otherwise computed fields would never be
    // calculated again by this cursor.
    TKarteiScopeGuard done([&] { FCalculatingFields = false; });
    const auto onField = [&](const std::uint8_t* recordData, TKarteiExprToken& fieldToken) {
        // Field numbers in an expression refer to stored fields. So one computed field can't read
        // another through this callback, and the order of the loop doesn't affect the results.
        ReadFieldIntoToken(*this, fnStored, recordData, fieldToken);
    };
    for (const TKarteiFieldDefinition& field : FFieldDefinitions) {
        const auto number = static_cast<std::size_t>(field.ExpressionTokens);
        // Computed BLOB fields are skipped, and so are fields whose expression number is out of
        // range. They keep what the buffer holds.
        if (!field.ExpressionField || field.DataType == dtBlob) continue;
        if (number < 1 || number > FFieldExpressions.size()) continue;
        TKarteiExprToken& expression = *FFieldExpressions[number - 1];
        EvaluateExprTokens(expression, record, LocaleID(), onField);
        // Uses WriteValue directly, since PutField would refuse a computed field without
        // writeToExpressions. Text results still get trimmed and converted to the field's letter
        // case.
        WriteValue(*this, field, record, expression.IsNull ? nullptr : expression.Value.Data(),
                   false);
    }
}

void ReadFieldIntoToken(TKarteiCursor& cursor, TKarteiNumbering numbering,
                        const std::uint8_t* record, TKarteiExprToken& fieldToken) {
    const TKarteiFieldDefinition& field =
        cursor.GetFieldDefinition(fieldToken.FieldNumber, numbering);
    if (field.DataType == dtBlob) {
        // The content of a BLOB isn't in the record, which has just its block number and
        // signature, so it is read separately.
        const TKarteiBytes content = ReadBlobContent(cursor, field, record);
        fieldToken.IsNull = !ReadValue(field, record, nullptr);
        if (field.SubType == subMemo) {
            fieldToken.SetText({reinterpret_cast<const char*>(content.data()), content.size()});
        } else {
            // The token needs its size before the copy, which writes straight into its buffer.
            fieldToken.SetDataSize(static_cast<std::int64_t>(content.size()));
            std::copy(content.begin(), content.end(), fieldToken.Value.Data());
        }
        return;
    }
    fieldToken.IsNull = !ReadValue(field, record, fieldToken.Value.Data());
    // The size of a text token includes the zero byte at its end: "abc" gives 4.
    if (field.DataType == dtString)
        fieldToken.SetDataSize(static_cast<std::int64_t>(fieldToken.Value.Text().size()) + 1);
}

// Field definitions

static const TKarteiFieldDefinition& FieldOrRaise(const TKarteiCursor& cursor,
                                                  const TKarteiFieldDefinition* field,
                                                  std::string_view wanted) {
    // Turns a failed lookup into an exception, so that callers can return a reference. `wanted` is
    // the name or number that the error shows as the field name.
    if (field) return *field;
    RaiseError(KARTEI_OUTOFRANGE, {.TableName = cursor.ProperTableName(),
                                   .DatabaseName = cursor.ProperDatabaseName(),
                                   .FieldName = std::string(wanted)});
}

static const TKarteiFieldDefinition& FieldOrRaise(const TKarteiCursor& cursor,
                                                  const TKarteiFieldDefinition* field, int wanted) {
    return field ? *field : FieldOrRaise(cursor, field, std::to_string(wanted));
}

// While a table is being altered, finds fields by number, since their positions change.
const TKarteiFieldDefinition& TKarteiCursor::GetFieldDefinition(int fieldNum) const {
    // Record ID and hash aren't looked up among the cursor's own fields. Their special numbers go
    // to the data file's definitions, even while the table is being altered.
    if (fieldNum == RecordIDFieldNum || fieldNum == RecordHashFieldNum)
        return GetPhysicalFieldDefinitionByPos(fieldNum);
    return AlteringStructure ? GetFieldDefinitionByNumber(fieldNum)
                             : GetFieldDefinitionByPos(fieldNum);
}

const TKarteiFieldDefinition& TKarteiCursor::GetPhysicalFieldDefinition(int fieldNum) const {
    return AlteringStructure ? GetPhysicalFieldDefinitionByNumber(fieldNum)
                             : GetPhysicalFieldDefinitionByPos(fieldNum);
}

const TKarteiFieldDefinition& TKarteiCursor::GetFieldDefinition(int fieldNum,
                                                                TKarteiNumbering numbering) const {
    // The same number can mean different fields: with fnStored it refers to the stored fields,
    // otherwise to the fields of this cursor.
    return numbering == fnStored ? GetPhysicalFieldDefinition(fieldNum)
                                 : GetFieldDefinition(fieldNum);
}

const TKarteiFieldDefinition& TKarteiCursor::GetFieldDefinitionByPos(int fieldIndex) const {
    // Positions count from 1, so with 5 fields 1 to 5 are valid. 0 and 6 raise an error before the
    // vector is accessed.
    const bool exists = fieldIndex >= 1 && fieldIndex <= FieldCount();
    return FieldOrRaise(*this, exists ? &FFieldDefinitions[fieldIndex - 1] : nullptr, fieldIndex);
}

const TKarteiFieldDefinition& TKarteiCursor::GetFieldDefinitionByNumber(int fieldNum) const {
    const auto field =
        std::find_if(FFieldDefinitions.begin(), FFieldDefinitions.end(),
                     [=](const TKarteiFieldDefinition& f) { return f.FieldNum == fieldNum; });
    return FieldOrRaise(*this, field != FFieldDefinitions.end() ? &*field : nullptr, fieldNum);
}

static const TKarteiFieldDefinition*
FindFieldNamed(const std::vector<TKarteiFieldDefinition>& fields, std::string_view name) {
    const auto field =
        std::find_if(fields.begin(), fields.end(),
                     [=](const TKarteiFieldDefinition& f) { return SameName(f.FieldName, name); });
    return field != fields.end() ? &*field : nullptr;
}

const TKarteiFieldDefinition&
TKarteiCursor::GetFieldDefinitionByName(std::string_view nameOfField) const {
    return FieldOrRaise(*this, FindFieldNamed(FFieldDefinitions, nameOfField), nameOfField);
}

int TKarteiCursor::GetFieldPos(std::string_view nameOfField) const {
    // The definition found is an element of FFieldDefinitions, so its distance from the start
    // gives the position. The third field is 2 elements away and gets 3. An unknown name raises an
    // error.
    return static_cast<int>(&GetFieldDefinitionByName(nameOfField) - FFieldDefinitions.data()) + 1;
}

bool TKarteiCursor::FieldExists(std::string_view nameOfField) const {
    return FindFieldNamed(FFieldDefinitions, nameOfField) != nullptr;
}

void TKarteiCursor::UpdateFieldDefinitionByPos(int fieldIndex,
                                               const TKarteiFieldDefinition& definition) {
    // Called just for its range check, which raises an error before the assignment could write
    // outside the vector.
    GetFieldDefinitionByPos(fieldIndex);
    FFieldDefinitions[fieldIndex - 1] = definition;
}

const TKarteiFieldDefinition& TKarteiCursor::GetPhysicalFieldDefinitionByPos(int fieldIndex) const {
    return FieldOrRaise(*this, Data().GetFieldDefinitionByPos(fieldIndex), fieldIndex);
}

const TKarteiFieldDefinition&
TKarteiCursor::GetPhysicalFieldDefinitionByNumber(int fieldNum) const {
    return FieldOrRaise(*this, Data().GetFieldDefinitionByNumber(fieldNum), fieldNum);
}

const TKarteiFieldDefinition&
TKarteiCursor::GetPhysicalFieldDefinitionByName(std::string_view nameOfField) const {
    return FieldOrRaise(*this, Data().GetFieldDefinitionByName(nameOfField), nameOfField);
}

int TKarteiCursor::GetPhysicalFieldNumber(std::string_view nameOfField) const {
    return Data().GetFieldNumber(nameOfField);
}

void TKarteiCursor::UpdatePhysicalFieldDefinitionByPos(int fieldIndex,
                                                       const TKarteiFieldDefinition& definition) {
    // Definitions of the header fields are left alone without an error, while a position out of
    // range raises one.
    if (IsHeaderField(GetPhysicalFieldDefinitionByPos(fieldIndex))) return;
    Data().UpdateFieldDefinitionByPos(fieldIndex, definition);
}

const TKarteiFieldDefinition*
TKarteiCursor::GetPhysicalFieldDefinitionForFieldName(std::string_view nameOfField) const {
    // OriginFieldNum is 0 for a field without a stored origin, which gives null. An unknown name
    // raises an error instead.
    const int number = GetFieldDefinitionByName(nameOfField).OriginFieldNum;
    return number != 0 ? &GetPhysicalFieldDefinition(number) : nullptr;
}

// Field mapping

// Places the computed fields behind the stored record.
void TKarteiCursor::PlaceExpressionFields() {
    FHasExpressionFields = false;
    // Starts from the stored size each time, so that repeated calls don't add up. With 100 stored
    // bytes and computed fields of 4 and 20 bytes, the offsets are 100 and 105 and the record
    // takes 126 bytes, flags included.
    FRecordSize = PhysicalRecordSize();
    for (TKarteiFieldDefinition& field : FFieldDefinitions) {
        if (!field.ExpressionField) continue;
        FHasExpressionFields = true;
        field.Offset = static_cast<std::uint16_t>(FRecordSize);
        FRecordSize += field.DataSize + 1;
    }
    // Offsets have 16 bits, and the cast above would cut off a larger one. This check stops such a
    // record before the buffers get their new size.
    if (FRecordSize > UINT16_MAX) RaiseTableError(KARTEI_RECTOOBIG);
    for (auto* record : {&FCurrentRecord, &FLastRecord, &FScratchRecord, &FHashRecord})
        (*record)->SetSize(FRecordSize);
}

void TKarteiCursor::SetFieldMapping(std::vector<TKarteiFieldDefinition> newFieldDefinitions) {
    // Verified before the move, so that an invalid mapping throws while the old one is still in
    // place.
    VerifyFieldDefinitions(*this, newFieldDefinitions, false, true);
    FFieldDefinitions = std::move(newFieldDefinitions);
    PlaceExpressionFields();
}

void TKarteiCursor::SetDefaultFieldMapping() {
    PlaceExpressionFields();
    for (TKarteiFieldDefinition& field : FFieldDefinitions) {
        // By default each field is its own origin, so GetPhysicalFieldDefinitionForFieldName leads
        // back to the field's own number.
        field.FieldOrigin = FTableName + "." + field.FieldName.Str();
        field.OriginFieldNum = field.FieldNum;
        field.FieldDatabaseOrigin = FDatabaseManager.FieldDatabaseOrigin();
    }
}

} // namespace kartei
