#include "engine/storage/OldFormats.h"

#include "engine/files/EngineFile.h"
#include "engine/storage/IndexFile.h"
#include "engine/support/FieldValues.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/text/FormattedTexts.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

namespace kartei {

// The data header

TKarteiOldDataHeader ReadOldDataHeader(TKarteiEngineFile& file) {
    TKarteiOldDataHeader header;
    file.Seek(0);
    file.Read(&header, sizeof header);
    return header;
}

void CheckNotEncrypted(const TKarteiOldDataHeader& header, const std::string& tableName,
                       const std::string& databaseName) {
    if (!header.Encrypted) return;
    RaiseError(KARTEI_OLDVERSION, {.TableName = tableName,
                                   .DatabaseName = databaseName,
                                   .Message = "encrypted tables of older versions cannot be read"});
}

TKarteiDataHeader ConvertDataHeader(const TKarteiOldDataHeader& old) {
    TKarteiDataHeader header;
    header.UpdateStamp = old.UpdateStamp;
    header.VersionNum = old.VersionNum;
    header.NextFreeRecord = old.NextFreeRecord;
    header.NextEndingRecord = old.NextEndingRecord;
    header.LastRecordID = header.LastAutoIncID = old.LastRecordID;
    header.RecordLength = old.RecordLength;
    header.FieldCount = old.FieldCount;
    header.BlobFieldCount = old.BlobFieldCount;
    header.BlobBlockSize = static_cast<int>(
        RoundUp(std::clamp<int>(old.BlobBlockSize, MinBlobBlockSize, MaxBlobBlockSize), 8));
    header.LastBlobSignature = old.LastBlobSignature;
    if (old.VersionNum < Version200)
        header.LastBlobSignature =
            static_cast<int>((std::int64_t{old.NextEndingRecord} - 1) * old.BlobFieldCount);
    header.IndexPageSize = OldIndexPageSize;
    header.LastUpdated = old.LastUpdated;
    header.Description = old.Description.View();
    header.LocaleID = old.LocaleID;
    header.UserMajorVersion = old.UserMajorVersion;
    header.UserMinorVersion = old.UserMinorVersion;
    return header;
}

// Fields

namespace {

struct TOldField {
    TKarteiWord FieldNum;
    TKarteiShortText<30> FieldName;
    TKarteiShortText<50> Description;
    std::uint8_t DataType, SubType, Length, Decimals;
};
static_assert(sizeof(TOldField) == 88);

// The second part of an old field definition. Since version 1.08 it begins two bytes later.
struct TOldFieldRules {
    TKarteiWord Offset;
    TKarteiFlag Required;
    std::uint8_t CharCase;
    TKarteiShortText<50> Minimum, Maximum, Default;
};
static_assert(offsetof(TOldFieldRules, Default) == 194 - sizeof(TOldField));

std::string ConvertMoment(std::string_view text, int dataType,
                          const TKarteiLocaleSettings& locale) {
    const bool hasDate = dataType != dtTime;
    const bool hasTime = dataType != dtDate;
    if (hasDate && hasTime && SameName(text, "NOW")) return "CURRENT_TIMESTAMP";
    if (hasDate && SameName(text, "DATE")) return "CURRENT_DATE";
    if (hasTime && SameName(text, "TIME")) return "CURRENT_TIME";
    TKarteiDateTime value = 0;
    if (hasDate && hasTime && IsValidDateTimeStr(text, locale, value))
        return DateTimeToAnsiStr(value, true);
    if (hasDate && IsValidDateStr(text, locale, value)) return DateToAnsiStr(value);
    if (hasTime && IsValidTimeStr(text, locale, value)) return TimeToAnsiStr(value, true);
    return std::string(text);
}

// Converts a value from the format of the table's locale to the engine's own format.
std::string ConvertValueText(std::string_view text, int dataType,
                             const TKarteiLocaleSettings& locale) {
    if (text.empty()) return "";
    switch (dataType) {
    case dtDate:
    case dtTime:
    case dtTimestamp:
        return ConvertMoment(text, dataType, locale);
    case dtFloat:
        return ExtendedToAnsiStr(StrToFloatWithDecimalChar(text, locale.DecimalSeparator[0]));
    case dtBcd:
        return CurrToAnsiStr(StrToCurrWithDecimalChar(text, locale.DecimalSeparator[0]));
    default:
        return std::string(text);
    }
}

} // namespace

TKarteiFieldDefinition ConvertFieldDefinition(const std::uint8_t* old, int versionNum,
                                              const TKarteiLocaleSettings& locale) {
    const auto common = LoadValue<TOldField>(old);
    const auto rules =
        LoadValue<TOldFieldRules>(old + sizeof common + (versionNum < Version108 ? 0 : 2));
    TKarteiFieldDefinition field;
    field.FieldNum = common.FieldNum;
    field.FieldName = common.FieldName.View();
    field.Description = common.Description.View();
    field.DataType = common.DataType;
    const bool isKnown =
        common.DataType != dtBlob || common.SubType == subMemo || common.SubType == subGraphic;
    if (isKnown) field.SubType = common.SubType;
    field.Length = common.Length;
    field.Decimals = common.Decimals;
    ComputeDataSize(field);
    ComputeDataDecimals(field);
    field.Offset = rules.Offset;
    field.Required = bool(rules.Required);
    if (versionNum >= Version200) field.CharCase = rules.CharCase;
    const auto convert = [&](std::string_view text) {
        return versionNum < Version300 ? ConvertValueText(text, field.DataType, locale)
                                       : std::string(text);
    };
    field.Minimum = convert(rules.Minimum);
    field.Maximum = convert(rules.Maximum);
    field.Default = convert(rules.Default);
    return field;
}

int OldDataSize(const TKarteiFieldDefinition& field, int versionNum) {
    if (field.DataType == dtBlob && versionNum < Version200) return 4;
    if (field.DataType == dtBcd && versionNum < Version300) return 8;
    return field.DataSize;
}

// Indexes

namespace {

const int OldMaxKeyFields = 16;

// Positions in the old index header.
const int IndexCountAt = 13;
const int DefinitionsAt = 14;
const int TextFieldCountAt = 3891;
const int TextFieldsAt = 3908;
const int TextSettingsAt = 3950;
const int NoPrimaryIndexAt = 3978;

void ConvertKeyFields(TKarteiIndexDefinition& index, int count, const std::uint8_t* numbers) {
    index.KeyFieldCount = static_cast<std::uint8_t>(std::min(count, OldMaxKeyFields));
    for (int i = 0; i < index.KeyFieldCount; i++) {
        index.KeyFields[i] = LoadValue<std::uint16_t>(numbers + 2 * i);
        index.KeyDescendingFields[i] = index.KeyDescending;
    }
}

TKarteiIndexDefinition ConvertIndexDefinition(const std::uint8_t* old, bool isShort) {
    TKarteiIndexDefinition index;
    index.IndexName = LoadValue<TKarteiShortText<30>>(old).Str();
    index.KeySize = isShort ? old[31] : LoadValue<std::uint16_t>(old + 31);
    const std::uint8_t* const flags = old + (isShort ? 32 : 33);
    index.KeyDescending = flags[0] != 0;
    index.KeyCaseInsensitive = flags[1] != 0;
    index.KeyUnique = flags[2] != 0;
    if (!isShort) index.KeyCompressionType = old[36] & icFull;
    ConvertKeyFields(index, old[isShort ? 35 : 37], old + (isShort ? 36 : 54));
    return index;
}

} // namespace

TKarteiOldIndexes ConvertIndexHeader(std::span<const std::uint8_t> old, int versionNum) {
    const bool isShort = versionNum < Version108;
    TKarteiOldIndexes indexes;
    indexes.UpdateStamp = LoadValue<std::int32_t>(old.data());
    indexes.IndexCount = std::min<int>(old[IndexCountAt], MaxSecondaryIndexCount);
    for (int i = 0; i <= indexes.IndexCount; i++)
        indexes.Definitions[i] =
            ConvertIndexDefinition(&old[DefinitionsAt + i * (isShort ? 76 : 120)], isShort);

    TKarteiIndexDefinition& primary = indexes.Definitions[PrimaryIndexPos];
    if (primary.KeyFieldCount == 0 || (!isShort && old[NoPrimaryIndexAt]))
        primary = AutoPrimaryIndexDefinition();
    indexes.Definitions[TextIndexPos] = EmptyTextIndexDefinition();
    if (versionNum >= Version300) {
        ConvertKeyFields(indexes.Definitions[TextIndexPos], old[TextFieldCountAt],
                         &old[TextFieldsAt]);
        indexes.TextSettingsPage = LoadValue<std::int32_t>(&old[TextSettingsAt]);
    }
    return indexes;
}

} // namespace kartei
