/*
 * Links the names and numbers in the clauses after the select list to the finished result columns.
 * ORDER BY and GROUP BY share ResolveKeyColumns, which leaves a result column number in each item;
 * the GROUP BY check and FindOrderByIndex use that number as an index, so they depend on it having
 * run. HAVING is resolved in two passes, first its aggregates and then the remaining names.
 * DISTINCT names no columns, so only the types are checked.
 */
#include "engine/sql/query/ResultClauses.h"

#include "engine/expression/ExprTree.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/sql/query/ColumnValues.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

namespace {

// Returns the result column that has this name or whose source field has it, or nullptr. If
// aliasName is given, only source fields of the table with this alias count.
const TKarteiResultColumn* FindResultColumn(const TKarteiResultColumns& columns,
                                            bool includeAggregates, std::string_view aliasName,
                                            std::string_view name) {
    const auto found = std::ranges::find_if(columns, [&](const TKarteiResultColumn& column) {
        // An aggregate can be excluded by its source field but is still found by its result name.
        // For SUM(Price) AS Total, ORDER BY Total finds the column and ORDER BY Price doesn't.
        const bool hasField = !column.Item.IsExpression && SameName(column.Item.FieldName, name) &&
                              (includeAggregates || !column.IsAggregate());
        // With an alias, result names are ignored, since they belong to no table.
        return aliasName.empty() ? hasField || SameName(column.Field.FieldName, name)
                                 : hasField && SameName(column.Item.AliasName, aliasName);
    });
    return found != columns.end() ? &*found : nullptr;
}

template <class TItem>
void ResolveKeyColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns,
                       const TKarteiItems<TItem>& items, const std::string& clause, int limit) {
    const TKarteiExprVerifier& verifier = query.PrepareVerifier();
    if (std::ssize(items) > limit)
        RaiseTooManyColumns(verifier, *items[limit]->ExpressionTokens, clause, limit);
    for (const auto& item : items) {
        // At first FieldNum is the number written in the clause, or 0 if a name was written. With
        // 3 columns, number 3 gives columns[2], and number 4 gives nullptr and so an error.
        const std::size_t number = item->FieldNum;
        const std::string kind = number != 0 ? "column number" : "column name";
        const TKarteiResultColumn* column =
            number == 0 ? FindResultColumn(columns, false, item->AliasName, item->FieldName)
            : number <= columns.size() ? &columns[number - 1]
                                       : nullptr;
        if (!column) verifier.ExpectedExpressionError(*item->ExpressionTokens, kind);
        if (column->Field.DataType == dtBlob)
            verifier.GeneralError(*item->ExpressionTokens, "Invalid " + clause + " BLOB " + kind);
        // From here on the item refers to a result column, whether it was written as a name or a
        // number.
        item->FieldNum = column->Field.FieldNum;
    }
}

void ResolveHavingAggregates(const TKarteiQuerySources& sources,
                             const TKarteiResultColumns& columns) {
    // The arguments of an aggregate are columns of the source tables, so this needs the verifier
    // that looks there and not in the result.
    TKarteiExprVerifier& verifier = sources.PrepareVerifier();
    for (TKarteiExprToken* call : AggregateCalls(*sources.Query.HavingExpressionTokens)) {
        // The columns' expressions are already verified, so the call must be too before they can
        // be compared. A copy is used because the original token is turned into a field below.
        TKarteiExprTokenPtr verified = CopyExprTokens(call);
        verifier.VerifyExpression(verified, false, true, false);
        const auto column = std::ranges::find_if(columns, [&](const auto& candidate) {
            return CompareExprTokens(candidate.Item.ExpressionTokens.get(), verified.get());
        });
        if (column == columns.end())
            verifier.GeneralError(*call, "Expression in HAVING clause not found in source columns");
        ReplaceAggregateByField(*call, *column);
    }
}

// Finds the column for a name in HAVING. Prefers plain columns to aggregates.
bool ResolveResultField(const TKarteiResultColumns& columns, TKarteiExprToken& token) {
    if (token.FieldNumber != 0) return true; // an aggregate that was replaced before
    // For SELECT SUM(Price), Price the first pass skips the sum, so Price in HAVING means the
    // second column. The sum is taken only if no plain column matches.
    for (const bool includeAggregates : {false, true}) {
        const TKarteiResultColumn* const column =
            FindResultColumn(columns, includeAggregates, token.SourceAlias, token.FieldName);
        if (!column) continue;
        token.FieldNumber = column->Field.FieldNum;
        token.DataSource = column->SourceTable;
        CopyFieldType(token, column->Field);
        return true;
    }
    return false;
}

} // namespace

void VerifyOrderByColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns) {
    ResolveKeyColumns(query, columns, query.OrderByFields, "ORDER BY", MaxFieldCount);
}

void VerifyGroupByColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns) {
    ResolveKeyColumns(query, columns, query.GroupByFields, "GROUP BY", MaxKeyFieldCount);
    // Aggregates are computed from the groups, so they can't define the groups.
    for (const auto& item : query.GroupByFields) {
        const TKarteiResultColumn& column = columns[item->FieldNum - 1];
        // Rejects both a bare aggregate and an expression that contains one, such as SUM(Price) +
        // 1.
        if (column.IsAggregate() || column.Item.IsAggregateExpression)
            query.PrepareVerifier().ExpectedExpressionError(
                *item->ExpressionTokens, item->FieldName.empty() ? "column number" : "column name");
    }
}

void VerifyDistinctColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns) {
    for (const TKarteiResultColumn& column : columns) {
        if (column.Field.DataType == dtBlob)
            query.PrepareVerifier().GeneralError(column.Value(), "Invalid DISTINCT BLOB column");
    }
}

void VerifyHavingCondition(const TKarteiQuerySources& sources,
                           const TKarteiResultColumns& columns) {
    // Must come first. Otherwise the argument of an aggregate would be looked up among the result
    // columns, where it need not exist.
    ResolveHavingAggregates(sources, columns);
    TKarteiExprTokenPtr& having = sources.Query.HavingExpressionTokens;
    TKarteiExprVerifier& verifier = sources.Query.PrepareVerifier();
    verifier.OnVerifyField = [&](TKarteiExprToken& token) {
        return ResolveResultField(columns, token);
    };
    verifier.VerifyExpression(having, true, true, false);
    verifier.CheckTypes(*having, *LeftOperandRule(eoAND), false);
}

std::optional<int> FindOrderByIndex(const TKarteiQuerySources& sources,
                                    const TKarteiResultColumns& columns,
                                    const TKarteiSourceTable& table) {
    const TKarteiQueryManager& query = sources.Query;
    const TKarteiCursor& cursor = table.Cursor();
    // An index can't order the rows of several merged queries, nor text that it sorts by another
    // locale than the query's. The limit on the fields keeps the key arrays below within bounds.
    if (query.OrderByFields.empty() || query.OrderByFields.size() > MaxKeyFieldCount ||
        !query.MergeQueries.empty() || cursor.LocaleID() != sources.LocaleID())
        return {};

    TKarteiIndexDefinition wantedIndex;
    wantedIndex.KeyCaseInsensitive = query.OrderByCaseInsensitive;
    for (const auto& item : query.OrderByFields) {
        const TKarteiResultColumn& column = columns[item->FieldNum - 1];
        // One computed column, or one from another table, rules out all indexes of this table.
        if (!column.IsPlain() || column.SourceTable != &table) return {};
        // KeyDescending is set as soon as one column is descending, and the array tells which.
        // ORDER BY A, B DESC gives true, with {false, true} in the array.
        wantedIndex.KeyDescending = wantedIndex.KeyDescending || item->Descending;
        wantedIndex.KeyDescendingFields[wantedIndex.KeyFieldCount] = item->Descending;
        // This FieldNum is the number in the source table, as index definitions use it. The one in
        // the ORDER BY item is the number in the result.
        wantedIndex.KeyFields[wantedIndex.KeyFieldCount++] = column.Item.FieldNum;
    }
    for (int pos = PrimaryIndexPos; pos <= cursor.IndexCount(); pos++) {
        if (cursor.CompareIndexDefinitions(wantedIndex, cursor.GetIndexDefinition(pos),
                                           !query.AutoOrderedResult, true))
            return pos;
    }
    return {};
}

} // namespace kartei
