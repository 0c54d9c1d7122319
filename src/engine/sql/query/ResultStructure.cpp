/*
 * Turns the verified columns of a SELECT into the fields and indexes that hold or show its rows.
 * For a stored result, the visible fields come first, then hidden helper fields, then the indexes,
 * because helper fields take their numbers from the fields already present and the page size is
 * computed from the finished definition. For a live result, the same columns become a field
 * mapping on the source table's cursor instead. Both ways start from FieldWithOrigin(), but only
 * stored fields lose the restrictions of their source.
 */
#include "engine/sql/query/ResultStructure.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/cursor/TableStructure.h"
#include "engine/expression/ExprTree.h"

#include <algorithm>

namespace kartei {

namespace {

// Fields

TKarteiFieldDefinition FieldWithOrigin(const TKarteiResultColumn& column) {
    TKarteiFieldDefinition field = column.Field;
    // An expression has no single source field, so its origin stays as it is.
    if (column.Item.IsExpression) return field;
    const TKarteiCursor& cursor = column.SourceTable->Cursor();
    // COUNT(*) names no field, so the table's first field stands in as its origin.
    const int fieldNum = column.CountsAll() ? 1 : column.Item.FieldNum;
    field.FieldOrigin =
        cursor.TableName() + "." + cursor.GetPhysicalFieldDefinition(fieldNum).FieldName.Str();
    field.FieldDatabaseOrigin = cursor.DatabaseManager().FieldDatabaseOrigin();
    return field;
}

// Returns a field without restrictions, which accepts all values of the query.
TKarteiFieldDefinition StoredField(const TKarteiResultColumn& column) {
    TKarteiFieldDefinition field = FieldWithOrigin(column);
    // The hash of a source row is ordinary data here, so the field must not be marked as the
    // record hash of the result.
    if (field.SubType == subRecordHash) field.SubType = subNone;
    field.CharCase = fcNoChange;
    // The result can need NULL where the source field forbids it, for example for MIN over no
    // rows.
    field.Required = false;
    field.Default = field.Minimum = field.Maximum = {};
    field.Compression = 0;
    return field;
}

// Numbers start at 1: the field is counted before its number is taken. Use the reference before
// adding another field, since a growing list may move its elements.
TKarteiFieldDefinition& AddField(TKarteiTableDefinition& table, TKarteiDataType type) {
    TKarteiFieldDefinition& field = table.Fields.emplace_back();
    field.FieldNum = static_cast<std::uint16_t>(table.Fields.size());
    field.DataType = type;
    return field;
}

// Appends the fields that aggregates and INTERSECT need besides the visible ones, and notes their
// numbers in the columns. If the table is full, the error points to the column that needed the
// extra field.
void AddHelperFields(TKarteiQueryManager& query, TKarteiResultColumns& columns,
                     TKarteiTableDefinition& table) {
    const auto add = [&](const char* name, TKarteiDataType type, const TKarteiResultColumn& user) {
        if (table.Fields.size() == MaxFieldCount)
            RaiseTooManyColumns(query.PrepareVerifier(), *user.Item.ExpressionTokens);
        TKarteiFieldDefinition& field = AddField(table, type);
        // The number keeps the names different if several columns need the same helper. After two
        // existing fields, an average of a 4-byte type adds Sys__Avg__Count3 and Sys__Avg__Sum4.
        field.FieldName = name + std::to_string(field.FieldNum);
        field.Hidden = true;
        return +field.FieldNum;
    };
    for (TKarteiResultColumn& column : columns) {
        if (column.Item.CalculationType == rcAvg) {
            column.CountNum = add("Sys__Avg__Count", dtInteger, column);
            // Sums in 64 bits: the sum of 25 times of day can be too large for 32.
            if (column.Field.DataSize == sizeof(std::int32_t))
                column.SumNum = add("Sys__Avg__Sum", dtLargeInt, column);
        } else if (column.Item.CalculationType == rcStdDev) {
            column.CountNum = add("Sys__StdDev__Count", dtInteger, column);
            column.SumNum = add("Sys__StdDev__Sum", dtFloat, column);
        }
    }
    // One mark serves the whole row, however many INTERSECTs follow. No single column needs it, so
    // an error is reported at the last one.
    if (std::ranges::any_of(query.MergeQueries, [](const auto& other) {
            return other->MergeType == mtIntersect || other->MergeType == mtIntersectAll;
        }))
        add("Sys__Intersect__Mark", dtBoolean, columns.back());
}

// Indexes

void AddKeyField(TKarteiIndexDefinition& index, int fieldNum, bool descending = false) {
    // KeyDescending stays true only while each field so far is descending: DESC, DESC gives true,
    // but DESC, ASC and ASC, DESC give false. It must be computed before the count changes,
    // because the first field has no predecessor to agree with.
    index.KeyDescending = descending && (index.KeyFieldCount == 0 || index.KeyDescending);
    index.KeyDescendingFields[index.KeyFieldCount] = descending;
    index.KeyFields[index.KeyFieldCount++] = static_cast<std::uint16_t>(fieldNum);
}

// Takes the sort fields from the first source that applies: ORDER BY, then GROUP BY, then the
// driver's primary key. `driver` may be null, in which case the record ID alone orders the rows.
TKarteiIndexDefinition PrimaryIndex(const TKarteiQueryManager& query,
                                    const TKarteiResultColumns& columns,
                                    TKarteiResultRowKind rowKind,
                                    const TKarteiSourceTable* driver) {
    TKarteiIndexDefinition index;
    index.KeyUnique = true;
    index.KeyCompressionType = icFull;
    const auto add = [&](int fieldNum, bool descending) {
        // The last slot is reserved for the record ID, so fields beyond MaxKeyFieldCount - 1 don't
        // take part in the order.
        if (index.KeyFieldCount < MaxKeyFieldCount - 1) AddKeyField(index, fieldNum, descending);
    };
    if (!query.OrderByFields.empty()) {
        index.KeyCaseInsensitive = query.OrderByCaseInsensitive;
        for (const auto& item : query.OrderByFields) add(item->FieldNum, item->Descending);
    } else if (rowKind == rkGroupedRows) {
        for (const auto& item : query.GroupByFields) add(item->FieldNum, false);
    } else if (driver) {
        const TKarteiIndexDefinition& key = driver->Cursor().GetIndexDefinition(PrimaryIndexPos);
        // Key fields missing from the result are left out, and the later ones move up. If the key
        // is A, B, C and the query selects C and A, the index becomes A, C, record ID.
        for (int i = 0; i < key.KeyFieldCount; i++) {
            const auto found = std::ranges::find_if(columns, [&](const auto& column) {
                return column.IsPlain() && column.SourceTable == driver &&
                       column.Item.FieldNum == key.KeyFields[i];
            });
            if (found != columns.end()) add(found->ResultNum(), key.KeyDescendingFields[i]);
        }
    }
    // The record ID makes keys of rows with equal sort values differ, so the unique index accepts
    // them. ComesBeforeLast() relies on it being the last field.
    index.KeyFields[index.KeyFieldCount++] = RecordIDFieldNum;
    return index;
}

// This is the table's only secondary index, so it lands at ResultIndexPos. GenerateGroupedRows()
// selects it to find the row of a group by its GROUP BY values. For distinct rows, the record hash
// leads the key.
void AddSecondaryIndex(const TKarteiQueryManager& query, TKarteiResultRowKind rowKind,
                       TKarteiTableDefinition& table) {
    if (rowKind != rkGroupedRows && rowKind != rkDistinctRows) return;
    TKarteiIndexDefinition& index = table.SecondaryIndexes.emplace_back();
    index.IndexName = std::string_view(rowKind == rkGroupedRows ? "GroupBy" : "Distinct");
    index.KeyCompressionType = rowKind == rkGroupedRows ? icFull : icDuplicateByte;
    if (rowKind == rkDistinctRows) AddKeyField(index, RecordHashFieldNum);
    for (const auto& item : query.GroupByFields) AddKeyField(index, item->FieldNum);
}

} // namespace

TKarteiTableDefinition BuildResultDefinition(const TKarteiQuerySources& sources,
                                             TKarteiResultColumns& columns,
                                             TKarteiResultRowKind rowKind,
                                             const TKarteiSourceTable* driver) {
    TKarteiQueryManager& query = sources.Query;
    TKarteiTableDefinition table;
    table.LocaleID = sources.LocaleID();
    table.UserMajorVersion = 1;
    table.Password = query.TableOptions.EncryptionPassword.value_or("");
    table.Encrypted = !table.Password.empty();
    // No columns have been verified for this row kind, so the field gets number 1, which
    // GenerateIdentityRow() fills.
    if (rowKind == rkIdentityRow)
        AddField(table, dtInteger).FieldName = std::string_view("Identity");
    for (const TKarteiResultColumn& column : columns) {
        table.Fields.push_back(StoredField(column));
        table.BlobBlockSize =
            std::max(table.BlobBlockSize, column.SourceTable->Cursor().BlobBlockSize());
    }
    AddHelperFields(query, columns, table);
    table.PrimaryIndex = PrimaryIndex(query, columns, rowKind, driver);
    AddSecondaryIndex(query, rowKind, table);
    // Must come last, since it is computed from the fields and indexes set above.
    table.IndexPageSize = GetMaxPageSize(table);
    return table;
}

void SetLiveResultFieldMapping(const TKarteiResultColumns& columns, TKarteiCursor& cursor) {
    std::vector<TKarteiFieldDefinition> fields;
    std::vector<std::shared_ptr<TKarteiExprToken>> expressions;
    for (const TKarteiResultColumn& column : columns) {
        TKarteiFieldDefinition& field = fields.emplace_back(FieldWithOrigin(column));
        if (column.Item.IsExpression) {
            expressions.push_back(CopyExprTokens(&column.Value()));
            field.ExpressionField = true;
            // Refers to the expression by its position, counted from 1, so it must be set after
            // the push.
            field.ExpressionTokens = static_cast<std::int32_t>(expressions.size());
            continue;
        }
        field.OriginFieldNum = column.Item.FieldNum;
        // Record ID and hash keep their special field numbers, by which the cursor finds them.
        if (column.Item.FieldNum >= RecordHashFieldNum) field.FieldNum = column.Item.FieldNum;
    }
    // The mapping refers to these expressions by number, so they are handed over first.
    SetFieldExpressions(cursor, std::move(expressions));
    cursor.SetFieldMapping(std::move(fields));
}

} // namespace kartei
