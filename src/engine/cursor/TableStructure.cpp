/*
 * Checks the definition of a table and fills in what follows from it: field offsets and data
 * sizes, key sizes, and the fixed properties of the primary and the text index. VerifyTableParams
 * runs the whole check, fields before indexes, because key sizes are computed from the completed
 * fields. The first violation raises an error, so a definition can be left partly completed. Other
 * functions compare an old with a new structure, to tell whether a field or an index has really
 * changed, and make field numbers equal to field positions again.
 */
#include "engine/cursor/TableStructure.h"

#include "engine/cursor/Cursor.h"

#include "engine/support/FieldValues.h"
#include "engine/support/text/LocaleText.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

// Parts of the message that don't apply are passed as empty strings; RaiseForIndex leaves out the
// field name this way.
[[noreturn]] static void RaiseForField(const TKarteiCursor& cursor, TKarteiErrorCode errorCode,
                                       std::string_view fieldName,
                                       std::string_view indexName = {}) {
    RaiseError(errorCode, {.TableName = cursor.ProperTableName(),
                           .DatabaseName = cursor.ProperDatabaseName(),
                           .FieldName = std::string(fieldName),
                           .IndexName = std::string(indexName)});
}

void RaiseForIndex(const TKarteiCursor& cursor, TKarteiErrorCode errorCode,
                   std::string_view indexName) {
    RaiseForField(cursor, errorCode, {}, indexName);
}

void VerifyTableParams(const TKarteiCursor& cursor, TKarteiTableDefinition& definition,
                       bool expressionFieldsAllowed) {
    const auto check = [&](bool isValid, TKarteiErrorCode errorCode) {
        if (!isValid) cursor.RaiseTableError(errorCode);
    };
    // Rounded up before the checks below, so these see the sizes that stay in the definition. A
    // size of 4097 becomes 4104.
    definition.IndexPageSize = static_cast<int>(RoundUp(definition.IndexPageSize, 8));
    definition.BlobBlockSize = static_cast<int>(RoundUp(definition.BlobBlockSize, 8));
    // Only the length is taken from the trimmed text, so a password of blanks counts as missing.
    // The password in the definition stays as it is, and without encryption it isn't checked at
    // all.
    const std::size_t passwordLength = TrimText(definition.Password).size();
    check(!definition.Encrypted || (passwordLength > 0 && passwordLength <= MaxPasswordLength),
          KARTEI_INVALIDPASSWORD);
    check(IsValidLocaleID(definition.LocaleID), KARTEI_CANNOTLOADLDDRV);
    check(!definition.Fields.empty() && definition.Fields.size() <= MaxFieldCount, KARTEI_FLDLIMIT);
    check(IsUsableIndexPageSize(definition.IndexPageSize) &&
              definition.SecondaryIndexes.size() <= MaxSecondaryIndexCount,
          KARTEI_INDEXLIMIT);
    check(IsUsableBlobBlockSize(definition.BlobBlockSize), KARTEI_BLOBLIMIT);
    // Must come before the indexes: it sets the lengths and data sizes of the fields on which the
    // key sizes depend.
    VerifyFieldDefinitions(cursor, definition.Fields, true, expressionFieldsAllowed);
    VerifyIndexDefinitions(cursor, definition);
}

// Fields

static bool IsValidFieldName(const std::vector<TKarteiFieldDefinition>& fields,
                             const TKarteiFieldDefinition& field) {
    // The field is told from the others by its address, so it must be an element of `fields`. A
    // copy would be found to clash with its own original.
    const std::string_view name = field.FieldName;
    if (name.empty() || !IsIdentStart(name[0]) || SameName(name, RecordIDFieldName) ||
        SameName(name, RecordHashFieldName))
        return false;
    return std::none_of(fields.begin(), fields.end(), [&](const TKarteiFieldDefinition& other) {
        return &other != &field && SameName(other.FieldName, name);
    });
}

// Like IsValidFieldName, needs an element of `fields`, not a copy. The numbers of the record ID
// and the record hash are exempt from the test.
static bool IsNumberTaken(const std::vector<TKarteiFieldDefinition>& fields,
                          const TKarteiFieldDefinition& field) {
    if (field.FieldNum == RecordIDFieldNum || field.FieldNum == RecordHashFieldNum) return false;
    return std::any_of(fields.begin(), fields.end(), [&](const TKarteiFieldDefinition& other) {
        return &other != &field && other.FieldNum == field.FieldNum;
    });
}

static bool HasLength(const TKarteiFieldDefinition& field) {
    return field.DataType == dtString || field.DataType == dtBytes || field.DataType == dtVarBytes;
}

// Types without a length pass with any value; VerifyFieldDefinitions then sets their length to 0.
static bool IsValidLength(const TKarteiFieldDefinition& field) {
    const int maxLength = field.SubType == subWideChar ? MaxWideStringLength : MaxStringLength;
    return !HasLength(field) || (field.Length >= 1 && field.Length <= maxLength);
}

// Levels up to 9 are for BLOB fields; other types must have 0.
static bool IsValidCompression(const TKarteiFieldDefinition& field) {
    return field.Compression <= (field.DataType == dtBlob ? 9 : 0);
}

void VerifyFieldDefinitions(const TKarteiCursor& cursor,
                            std::vector<TKarteiFieldDefinition>& fields, bool assignOffsets,
                            bool expressionFieldsAllowed) {
    int offset = RecordHeaderSize;
    for (TKarteiFieldDefinition& field : fields) {
        // Names further down the list are still untrimmed when this one is checked. No duplicate
        // is missed, since the later field of a pair is checked when both names are trimmed.
        field.FieldName = std::string(TrimText(field.FieldName));
        const auto check = [&](bool isValid, TKarteiErrorCode errorCode) {
            if (!isValid) RaiseForField(cursor, errorCode, field.FieldName);
        };
        check(IsValidFieldName(fields, field), KARTEI_INVALIDFIELDNAME);
        check(!IsNumberTaken(fields, field), KARTEI_INVALIDFLDTYPE);
        check(field.DataType != dtUnknown && IsValidLength(field), KARTEI_INVALIDFLDTYPE);
        // Removes a leftover length before ComputeDataSize gets the field. The same is done below
        // with the decimals of types other than dtBcd.
        if (!HasLength(field)) field.Length = 0;
        for (const std::string_view text :
             {field.Default.View(), field.Minimum.View(), field.Maximum.View()})
            check(IsValidValueText(text, field.DataType), KARTEI_INVALIDVCHKSTRUCT);
        check(IsValidCompression(field), KARTEI_INVALIDFLDTYPE);
        check(!field.ExpressionField || expressionFieldsAllowed, KARTEI_INVALIDFLDTYPE);

        if (field.DataType != dtBcd) field.Decimals = 0;
        ComputeDataSize(field);
        ComputeDataDecimals(field);
        check(field.DataSize > 0, KARTEI_INVALIDFLDTYPE); // 0: the type is unknown
        // Expression fields get no offset and take no room in the record. Without assignOffsets,
        // the offsets in the definitions are left as they are.
        if (!assignOffsets || field.ExpressionField) continue;
        if (offset > MaxRecordLength) cursor.RaiseTableError(KARTEI_RECTOOBIG);
        field.Offset = static_cast<std::uint16_t>(offset);
        // A field takes one byte more than its DataSize: after a field with DataSize 4 at offset
        // 100, the next one gets offset 105.
        offset += field.DataSize + 1;
    }
}

// Indexes

static const char* const PrimaryIndexName = "Primary"; // in messages

// Returns a pointer into the vector, valid only until the vector changes, or null if no field has
// the number.
static const TKarteiFieldDefinition* FindField(const std::vector<TKarteiFieldDefinition>& fields,
                                               int fieldNum) {
    const auto field = std::find_if(fields.begin(), fields.end(), [=](const auto& candidate) {
        return candidate.FieldNum == fieldNum;
    });
    return field != fields.end() ? &*field : nullptr;
}

// Returns the number of key fields, or -1 if any follow the 0 that ends the list.
static int FindKeyFieldCount(const TKarteiIndexDefinition& index) {
    // {3, 5, 0, 0} gives 2 and a list that starts with 0 and has only zeros gives 0, but {3, 0, 5}
    // gives -1.
    int count = 0;
    while (count < MaxKeyFieldCount && index.KeyFields[count] != 0) count++;
    for (int i = count; i < MaxKeyFieldCount; i++)
        if (index.KeyFields[i] != 0) return -1;
    return count;
}

// Includes the null flag.
static int KeyFieldSize(int fieldNum, const TKarteiFieldDefinition* field) {
    // Record ID and record hash are tested first, because they can be key fields without a
    // definition, and `field` may be null for them. For other unknown fields the result is 0, and
    // the caller must decide whether that is an error.
    if (fieldNum == RecordIDFieldNum) return 1 + 4;
    if (fieldNum == RecordHashFieldNum) return 1 + 16;
    return field ? 1 + KeyDataSize(*field) : 0;
}

// Adds up the key fields, each with its null flag: the record ID and a field with 20 bytes of key
// data give 5 + 21 = 26. An index without key fields gives 0, which CheckAndSetKeySize rejects.
// BLOB fields can't be part of such a key.
static int ComputeKeySize(const TKarteiCursor& cursor, const TKarteiIndexDefinition& index,
                          const std::vector<TKarteiFieldDefinition>& fields,
                          std::string_view indexName) {
    const int count = FindKeyFieldCount(index);
    if (count < 0) RaiseForIndex(cursor, KARTEI_INVALIDIDXDESC, indexName);
    int keySize = 0;
    for (int i = 0; i < count; i++) {
        const int fieldNum = index.KeyFields[i];
        const TKarteiFieldDefinition* field = FindField(fields, fieldNum);
        keySize += KeyFieldSize(fieldNum, field);
        if (fieldNum == RecordIDFieldNum || fieldNum == RecordHashFieldNum) continue;
        if (!field)
            RaiseForField(cursor, KARTEI_INVALIDIDXDESC, std::to_string(fieldNum), indexName);
        if (field->DataType == dtBlob)
            RaiseForField(cursor, KARTEI_SEARCHCOLREQD, field->FieldName, indexName);
    }
    return keySize;
}

static void CompletePrimaryIndex(TKarteiIndexDefinition& index) {
    // The automatic definition replaces the whole index, so the name and uniqueness are set after
    // it and hold in both cases.
    if (index.KeyFields[0] == 0) index = AutoPrimaryIndexDefinition();
    index.IndexName = {};
    index.KeyUnique = true;
}

static void CheckAndSetKeySize(const TKarteiCursor& cursor,
                               const TKarteiTableDefinition& definition,
                               TKarteiIndexDefinition& index, std::string_view indexName) {
    const int keySize = ComputeKeySize(cursor, index, definition.Fields, indexName);
    // The key fields may take at most a third of the page without its header. The 4 bytes added
    // below for an index that isn't unique don't count towards this limit.
    const int maxKeySize = std::min(MaxKeySize, (definition.IndexPageSize - PageHeaderSize) / 3);
    if (keySize < 1 || keySize > maxKeySize) RaiseForIndex(cursor, KARTEI_INVALIDKEY, indexName);
    index.KeyFieldCount = static_cast<std::uint8_t>(FindKeyFieldCount(index));
    // Key fields of 26 bytes give a KeySize of 26 in a unique index and 30 in another.
    index.KeySize = static_cast<std::uint16_t>(keySize + (index.KeyUnique ? 0 : 4));
}

static void CheckAndCompleteTextIndex(const TKarteiCursor& cursor,
                                      const std::vector<TKarteiFieldDefinition>& fields,
                                      TKarteiIndexDefinition& index) {
    // These properties are the same for every text index and overwrite whatever the definition
    // had. As the key size is fixed, the sizes of the fields don't matter here.
    index.IndexName = std::string_view(TextIndexName);
    index.KeySize = TextIndexKeySize;
    index.KeyCompressionType = icFull;
    index.NoKeyStatistics = true;
    // Unlike in the other indexes, a count of 0 is accepted: the table then has no fields in its
    // text index.
    const int count = FindKeyFieldCount(index);
    if (count < 0) RaiseForIndex(cursor, KARTEI_INVALIDIDXDESC, TextIndexName);
    for (int i = 0; i < count; i++) {
        const TKarteiFieldDefinition* field = FindField(fields, index.KeyFields[i]);
        if (!field)
            RaiseForField(cursor, KARTEI_INVALIDIDXDESC, std::to_string(index.KeyFields[i]),
                          TextIndexName);
        if (field->DataType != dtString &&
            !(field->DataType == dtBlob && field->SubType == subMemo))
            RaiseForField(cursor, KARTEI_SEARCHCOLREQD, field->FieldName, TextIndexName);
    }
    index.KeyFieldCount = static_cast<std::uint8_t>(count);
}

void VerifyIndexDefinitions(const TKarteiCursor& cursor, TKarteiTableDefinition& definition) {
    CompletePrimaryIndex(definition.PrimaryIndex);
    // The primary index has an empty name, so messages get a fixed one instead.
    CheckAndSetKeySize(cursor, definition, definition.PrimaryIndex, PrimaryIndexName);

    auto& indexes = definition.SecondaryIndexes;
    for (TKarteiIndexDefinition& index : indexes) {
        index.IndexName = std::string(TrimText(index.IndexName));
        // A view of the name in the index, so it must be taken after the trimmed name has been
        // stored.
        const std::string_view name = index.IndexName;
        if (name.empty() || !IsIdentStart(name[0]))
            RaiseForIndex(cursor, KARTEI_INVALIDINDEXNAME, name);
        if (std::any_of(indexes.begin(), indexes.end(), [&](const TKarteiIndexDefinition& other) {
                return &other != &index && SameName(other.IndexName, name);
            }))
            RaiseForIndex(cursor, KARTEI_INDEXEXISTS, name);
        CheckAndSetKeySize(cursor, definition, index, name);
    }
    CheckAndCompleteTextIndex(cursor, definition.Fields, definition.TextIndex);
}

// Chooses a page size by the longest key among the primary and secondary indexes: up to 256 bytes
// give 4096, up to 512 give 8192, and more give 16384. One field with 300 bytes of key data in an
// index that isn't unique makes 4 + 301 = 305, so 8192. It works on copies and computes the data
// sizes itself, so the definition needn't have been verified and isn't changed. Unknown fields
// count as 0 instead of raising an error, and the text index is left out.
int GetMaxPageSize(const TKarteiTableDefinition& definition) {
    std::vector<TKarteiFieldDefinition> fields = definition.Fields;
    for (TKarteiFieldDefinition& field : fields) ComputeDataSize(field);
    std::vector<TKarteiIndexDefinition> indexes = definition.SecondaryIndexes;
    CompletePrimaryIndex(indexes.emplace_back(definition.PrimaryIndex));

    int largest = 0;
    for (const TKarteiIndexDefinition& index : indexes) {
        int keySize = index.KeyUnique ? 0 : 4;
        for (int i = 0; i < MaxKeyFieldCount && index.KeyFields[i] != 0; i++)
            keySize += KeyFieldSize(index.KeyFields[i], FindField(fields, index.KeyFields[i]));
        largest = std::max(largest, keySize);
    }
    return largest <= 256 ? 4096 : largest <= 512 ? 8192 : 16384;
}

// Differences between an old and a new structure

bool FieldDefinitionChanged(const TKarteiFieldDefinition& oldField,
                            const TKarteiFieldDefinition& newField) {
    const auto differs = [](std::string_view a, std::string_view b) {
        return CompareTextNoCase(a, b) != 0;
    };
    // A different SubType alone doesn't count as a change, except when a plain integer becomes an
    // autoinc field. The field name isn't compared either, so renaming a field is no change.
    const bool becomesAutoInc = newField.DataType == dtInteger && newField.SubType == subAutoInc &&
                                oldField.SubType == subNone;
    return oldField.FieldNum != newField.FieldNum || oldField.DataType != newField.DataType ||
           oldField.DataSize != newField.DataSize ||
           oldField.DataDecimals != newField.DataDecimals ||
           oldField.Required != newField.Required || oldField.CharCase != newField.CharCase ||
           oldField.Compression != newField.Compression || becomesAutoInc ||
           differs(oldField.Default, newField.Default) ||
           differs(oldField.Minimum, newField.Minimum) ||
           differs(oldField.Maximum, newField.Maximum);
}

// Key sizes and field counts are compared first, so both definitions must have them filled in, as
// VerifyIndexDefinitions does. The index name isn't compared. An index also counts as changed if
// one of its key fields has changed, even when its own definition is the same.
bool IndexDefinitionChanged(const TKarteiCursor& cursor, const TKarteiIndexDefinition& oldIndex,
                            const TKarteiIndexDefinition& newIndex,
                            const std::vector<TKarteiFieldDefinition>& newFields) {
    if (oldIndex.KeySize != newIndex.KeySize || oldIndex.KeyFieldCount != newIndex.KeyFieldCount ||
        oldIndex.KeyCaseInsensitive != newIndex.KeyCaseInsensitive ||
        oldIndex.KeyUnique != newIndex.KeyUnique ||
        oldIndex.KeyCompressionType != newIndex.KeyCompressionType ||
        oldIndex.NoKeyStatistics != newIndex.NoKeyStatistics)
        return true;
    // Both indexes have the same number of key fields here, so the end of the new list is the end
    // of both.
    for (int i = 0; i < MaxKeyFieldCount && newIndex.KeyFields[i] != 0; i++) {
        const int fieldNum = newIndex.KeyFields[i];
        if (oldIndex.KeyFields[i] != fieldNum ||
            oldIndex.KeyDescendingFields[i] != newIndex.KeyDescendingFields[i])
            return true;
        if (fieldNum == RecordIDFieldNum || fieldNum == RecordHashFieldNum) continue;
        const TKarteiFieldDefinition* newField = FindField(newFields, fieldNum);
        if (!newField) RaiseForField(cursor, KARTEI_OUTOFRANGE, std::to_string(fieldNum));
        // The old index has the same number in this place, so the number finds the old field in
        // the cursor and the new one in newFields.
        if (FieldDefinitionChanged(cursor.GetPhysicalFieldDefinitionByNumber(fieldNum), *newField))
            return true;
    }
    return false;
}

// Gives each field its position as its number. The indexes must come first, because their key
// fields are looked up by the old numbers. If the fields at positions 1, 2 and 3 have the numbers
// 1, 4 and 7, an index on {7, 4} becomes one on {3, 2}; had the fields been renumbered before, 7
// and 4 would no longer be found.
void RenumberFields(TKarteiCursor& cursor) {
    const auto renumber = [&](int indexPos) {
        TKarteiIndexDefinition index = cursor.GetIndexDefinition(indexPos);
        for (int i = 0; i < MaxKeyFieldCount && index.KeyFields[i] != 0; i++) {
            const TKarteiFieldDefinition* field =
                cursor.Data().GetFieldDefinitionByNumber(index.KeyFields[i]);
            // A number without a field, or with a field that has no position, is kept.
            if (field && field->FieldPos != 0) index.KeyFields[i] = field->FieldPos;
        }
        cursor.Index().UpdateIndexDefinition(indexPos, index);
    };
    // Runs from 0 up to and including IndexCount. The text index has a position of its own outside
    // this range.
    for (int i = 0; i <= cursor.IndexCount(); i++) renumber(i);
    renumber(TextIndexPos);

    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++) {
        TKarteiFieldDefinition field = cursor.GetPhysicalFieldDefinitionByPos(i);
        field.FieldNum = static_cast<std::uint16_t>(i);
        cursor.UpdatePhysicalFieldDefinitionByPos(i, field);
    }
    // Comes last, when indexes and fields both have their new numbers.
    cursor.ResetIndexKeys();
}

} // namespace kartei
