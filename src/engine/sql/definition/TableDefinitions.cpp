#include "engine/sql/definition/TableDefinitions.h"

#include "engine/expression/ExprVerifier.h"
#include "engine/maintenance/NewTable.h"
#include "engine/sql/model/QueryManager.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <set>

namespace kartei {

namespace {

template <class TTarget, class TValue>
bool AssignIfWritten(TTarget& target, const std::optional<TValue>& written) {
    if (written) target = *written;
    return written.has_value();
}

// Returns whether the statement has options for the column.
bool ApplyColumnOptions(TKarteiFieldDefinition& field, const TKarteiCreateField& item) {
    bool hasOptions = item.DataType != dtUnknown;
    if (hasOptions) {
        field.DataType = item.DataType;
        field.SubType = item.SubType;
        field.Length = item.Length;
        field.Decimals = item.Decimals;
    }
    // A new name always comes with a type, so hasOptions is already true.
    if (!item.NewFieldName.empty()) field.FieldName = item.NewFieldName;
    hasOptions |= AssignIfWritten(field.Description, item.Description);
    hasOptions |= AssignIfWritten(field.Required, item.Required);
    hasOptions |= AssignIfWritten(field.Default, item.DefaultValue);
    hasOptions |= AssignIfWritten(field.Minimum, item.MinimumValue);
    hasOptions |= AssignIfWritten(field.Maximum, item.MaximumValue);
    hasOptions |= AssignIfWritten(field.CharCase, item.CharCase);
    hasOptions |= AssignIfWritten(field.Compression, item.Compression);
    return hasOptions;
}

bool ApplyTableOptions(TKarteiTableDefinition& table, const TKarteiTableOptions& options) {
    bool hasOptions = AssignIfWritten(table.Password, options.EncryptionPassword);
    if (hasOptions) table.Encrypted = !table.Password.empty();
    hasOptions |= AssignIfWritten(table.LocaleID, options.LocaleID);
    hasOptions |= AssignIfWritten(table.IndexPageSize, options.IndexPageSize);
    hasOptions |= AssignIfWritten(table.BlobBlockSize, options.BlobBlockSize);
    hasOptions |= AssignIfWritten(table.Description, options.Description);
    hasOptions |= AssignIfWritten(table.UserMajorVersion, options.UserMajorVersion);
    hasOptions |= AssignIfWritten(table.UserMinorVersion, options.UserMinorVersion);
    hasOptions |= AssignIfWritten(table.LastAutoIncID, options.LastAutoInc);
    hasOptions |= AssignIfWritten(table.TextStopWords, options.StopWords);
    hasOptions |= AssignIfWritten(table.TextSpaceChars, options.SpaceChars);
    hasOptions |= AssignIfWritten(table.TextIncludeChars, options.IncludeChars);
    return hasOptions;
}

// Applies a statement to a table's definition. A field that moves keeps its number, to which
// indexes and old records refer.
class TBuilder {
public:
    TBuilder(TKarteiQueryManager& query, TKarteiTableDefinition table);

    TKarteiTableDefinition Table;
    bool Apply(); // returns whether anything has changed
    TKarteiIndexDefinition IndexDefinitionFor(const TKarteiCreateIndex& item);

private:
    using TFields = std::vector<TKarteiFieldDefinition>;

    TFields::iterator FindField(std::string_view name);
    void InsertField(const TKarteiFieldDefinition& field, std::size_t columnNumber);
    bool ApplyColumn(const TKarteiCreateField& item);
    void AddColumn(const TKarteiCreateField& item);
    void ApplyKeyConstraint(const TKarteiCreateIndex& item);
    void EnsureUniqueIndex(const TKarteiCreateIndex& item);
    void SetKeyFields(TKarteiIndexDefinition& index, const TKarteiCreateIndex& item);
    std::uint16_t KeyFieldNum(const TKarteiCreateIndexField& column);

    TKarteiQueryManager& FQuery;
    const TKarteiExprVerifier& FVerifier;
    std::uint16_t FLastFieldNum = 0;
    std::set<const TKarteiCreateField*> FSkipped; // skipped by IF EXISTS or IF NOT EXISTS
};

TBuilder::TBuilder(TKarteiQueryManager& query, TKarteiTableDefinition table)
    : Table(std::move(table)), FQuery(query), FVerifier(query.PrepareVerifier()) {
    for (const TKarteiFieldDefinition& field : Table.Fields)
        if (field.FieldNum > FLastFieldNum) FLastFieldNum = field.FieldNum;
    std::erase_if(Table.Fields, [](const TKarteiFieldDefinition& field) { return field.Hidden; });
}

bool TBuilder::Apply() {
    bool changed = ApplyTableOptions(Table, FQuery.TableOptions);
    for (const auto& item : FQuery.CreateFields) changed |= ApplyColumn(*item);
    for (const auto& item : FQuery.CreateIndexes) {
        if (FSkipped.contains(item->OptionOf)) continue;
        ApplyKeyConstraint(*item);
        changed = true;
    }
    if (!FQuery.TableOptions.TextIndex) return changed;
    Table.TextIndex = EmptyTextIndexDefinition();
    SetKeyFields(Table.TextIndex, *FQuery.TableOptions.TextIndex);
    return true;
}

// Columns

TBuilder::TFields::iterator TBuilder::FindField(std::string_view name) {
    return std::find_if(Table.Fields.begin(), Table.Fields.end(), [&](const auto& field) {
        return SameName(field.FieldName, name.substr(0, MaxNameLength));
    });
}

// columnNumber counts from 1. If it is 0 or too large, the field becomes the last one.
void TBuilder::InsertField(const TKarteiFieldDefinition& field, std::size_t columnNumber) {
    TFields& fields = Table.Fields;
    const bool fits = columnNumber >= 1 && columnNumber <= fields.size();
    fields.insert(fits ? fields.begin() + static_cast<int>(columnNumber) - 1 : fields.end(), field);
}

bool TBuilder::ApplyColumn(const TKarteiCreateField& item) {
    const auto found = FindField(item.FieldName);
    const bool exists = found != Table.Fields.end();
    if (exists ? item.OnlyIfNotExists : item.OnlyIfExists) {
        FSkipped.insert(&item);
        return false;
    }
    if (item.Action == aaAdd) {
        if (exists)
            FVerifier.GeneralError(*item.ExpressionTokens,
                                   "Duplicate " + item.FieldName + " column not allowed");
        AddColumn(item);
        return true;
    }
    if (!exists) FVerifier.ExpectedTokenTypesError(*item.ExpressionTokens, {etFIELD});
    if (item.Action == aaRedefine && item.AtPos == 0) return ApplyColumnOptions(*found, item);

    TKarteiFieldDefinition field = *found;
    Table.Fields.erase(found);
    if (item.Action == aaDrop) return true;
    ApplyColumnOptions(field, item);
    InsertField(field, item.AtPos);
    return true;
}

void TBuilder::AddColumn(const TKarteiCreateField& item) {
    if (Table.Fields.size() == MaxFieldCount || ++FLastFieldNum == RecordHashFieldNum)
        FQuery.ResultCursor->RaiseTableError(KARTEI_FLDLIMIT);
    TKarteiFieldDefinition field;
    field.FieldNum = FLastFieldNum;
    field.FieldName = item.FieldName;
    ApplyColumnOptions(field, item);
    InsertField(field, item.AtPos);
}

// Indexes

void TBuilder::ApplyKeyConstraint(const TKarteiCreateIndex& item) {
    if (!item.IndexName.empty()) return EnsureUniqueIndex(item);
    const bool isAutomatic = Table.PrimaryIndex.KeyFieldCount == 1 &&
                             Table.PrimaryIndex.KeyFields[0] == RecordIDFieldNum;
    if (item.Action == aaAdd && !isAutomatic)
        FVerifier.GeneralError(item.Line, item.Column,
                               FQuery.QueryType == sqCreateTable
                                   ? "Duplicate primary key not allowed"
                                   : "Cannot REDEFINE an existing primary index using the ADD "
                                     "keyword");
    Table.PrimaryIndex =
        item.Action == aaDrop ? AutoPrimaryIndexDefinition() : IndexDefinitionFor(item);
}

// Adds a column's unique index. If the column already has an index of the same name, makes the
// existing index unique instead. If another index has this name, a later check reports the
// duplicate.
void TBuilder::EnsureUniqueIndex(const TKarteiCreateIndex& item) {
    const TKarteiIndexDefinition index = IndexDefinitionFor(item);
    for (TKarteiIndexDefinition& old : Table.SecondaryIndexes) {
        if (SameName(old.IndexName, index.IndexName) && old.KeyFieldCount == 1 &&
            old.KeyFields[0] == index.KeyFields[0]) {
            old.KeyUnique = true;
            return;
        }
    }
    Table.SecondaryIndexes.push_back(index);
}

TKarteiIndexDefinition TBuilder::IndexDefinitionFor(const TKarteiCreateIndex& item) {
    TKarteiIndexDefinition index;
    index.IndexName = item.IndexName;
    index.KeyUnique = item.Unique;
    index.KeyCaseInsensitive = item.CaseInsensitive;
    index.KeyCompressionType = item.CompressionLevel;
    index.NoKeyStatistics = item.NoKeyStats;
    SetKeyFields(index, item);
    for (int i = 0; i < index.KeyFieldCount; i++)
        if (item.FieldsList[i].Descending)
            index.KeyDescending = index.KeyDescendingFields[i] = true;
    return index;
}

void TBuilder::SetKeyFields(TKarteiIndexDefinition& index, const TKarteiCreateIndex& item) {
    for (const TKarteiCreateIndexField& column : item.FieldsList) {
        if (index.KeyFieldCount == MaxKeyFieldCount)
            FVerifier.GeneralError(*column.ExpressionTokens, "Maximum number of index columns (" +
                                                                 std::to_string(MaxKeyFieldCount) +
                                                                 ") exceeded");
        index.KeyFields[index.KeyFieldCount++] = KeyFieldNum(column);
    }
}

std::uint16_t TBuilder::KeyFieldNum(const TKarteiCreateIndexField& column) {
    if (SameName(column.FieldName, RecordIDFieldName)) return RecordIDFieldNum;
    if (SameName(column.FieldName, RecordHashFieldName)) return RecordHashFieldNum;
    const auto field = FindField(column.FieldName);
    if (field == Table.Fields.end())
        FVerifier.ExpectedTokenTypesError(*column.ExpressionTokens, {etFIELD});
    return field->FieldNum;
}

} // namespace

TKarteiTableDefinition BuildTableDefinition(TKarteiQueryManager& query) {
    TBuilder builder(query, {});
    builder.Table.UserMajorVersion = 1;
    // If the statement defines which characters separate words, the table gets no default stop
    // words.
    if (query.TableOptions.SpaceChars || query.TableOptions.IncludeChars)
        builder.Table.TextStopWords.emplace();
    builder.Apply();
    // Without a primary key, the first UNIQUE column becomes the primary key.
    auto& unique = builder.Table.SecondaryIndexes;
    if (!unique.empty() && unique.size() == query.CreateIndexes.size()) {
        builder.Table.PrimaryIndex = unique.front();
        unique.erase(unique.begin());
    }
    return std::move(builder.Table);
}

TKarteiIndexDefinition BuildIndexDefinition(TKarteiQueryManager& query,
                                            const TKarteiCursor& table) {
    return TBuilder(query, DefinitionOf(table)).IndexDefinitionFor(*query.CreateIndexes.front());
}

std::optional<TKarteiTableDefinition> AlteredTableDefinition(TKarteiQueryManager& query,
                                                             const TKarteiCursor& table) {
    TBuilder builder(query, DefinitionOf(table));
    // -1 keeps the table's counter. Until the table is altered, other users may still raise it.
    builder.Table.LastAutoIncID = -1;
    if (!builder.Apply()) return std::nullopt;
    return std::move(builder.Table);
}

} // namespace kartei
