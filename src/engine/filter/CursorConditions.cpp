/*
 * Builds a condition on a cursor's columns and attaches it to the cursor as a filter. Text is
 * parsed, its columns are looked up among the physical fields, and the verified tree is prepared.
 * From there it takes the same path as a tree that arrives ready-made: its columns are bound, and
 * it goes either to the remote cursor or into a TKarteiExpressionFilter. Rating and resetting a
 * condition work on the same token tree, so both run under the cursor's read access.
 */
#include "engine/filter/CursorConditions.h"

#include "engine/cursor/TextIndex.h"
#include "engine/expression/ExprParser.h"
#include "engine/expression/ExprTree.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/filter/ExpressionFilter.h"
#include "engine/filter/FilterOptimizer.h"
#include "engine/filter/FilterPreparation.h"
#include "engine/remote/client/RemoteCursor.h"

#include <utility>

namespace kartei {

namespace {

[[noreturn]] void RaiseInvalidFilter(const TKarteiCursor& cursor, const std::string& message,
                                     const TKarteiExprToken& token) {
    RaiseError(KARTEI_INVALIDFILTER, {.TableName = cursor.ProperTableName(),
                                      .DatabaseName = cursor.ProperDatabaseName(),
                                      .Message = message,
                                      .Line = token.Line,
                                      .Column = token.Column});
}

// Creates an expression parser or verifier whose errors name the table and database.
template <class TErrorSource>
TErrorSource CreateForCursor(const TKarteiCursor& cursor) {
    TErrorSource created;
    created.ErrorDBName = cursor.ProperDatabaseName();
    created.ErrorTableName = cursor.ProperTableName();
    return created;
}

// Finds a column's stored field. A live query result may show it under another name.
bool ResolveColumn(const TKarteiCursor& cursor, TKarteiExprToken& column) {
    if (cursor.ResultSet && cursor.FieldExists(column.FieldName)) {
        const auto* const stored = cursor.GetPhysicalFieldDefinitionForFieldName(column.FieldName);
        if (!stored) return false;
        // From here on the token carries the stored name, because the lookup below searches the
        // physical fields and not the names of the query result.
        column.FieldName = stored->FieldName.Str();
    }
    const int number = cursor.GetPhysicalFieldNumber(column.FieldName);
    // Number 0 means that there is no such physical field, so it must be ruled out before the
    // definition is fetched by number.
    if (number == 0) return false;
    const TKarteiFieldDefinition& field = cursor.GetPhysicalFieldDefinition(number);
    column.FieldNumber = static_cast<std::uint16_t>(number);
    column.SourceAlias.clear();
    // The type must be that of the field just numbered: BindColumns later rejects a column whose
    // type differs from the definition under its number.
    column.SetType(field.DataType, field.SubType, field.DataSize);
    column.DataDecimals = field.DataDecimals;
    return true;
}

// Changes "5 < Nr" to "Nr > 5", which an index can answer. Conditions joined by AND or OR stay.
void PutColumnLeft(TKarteiExprToken& condition) {
    TKarteiExprToken* token = &condition;
    // Looks through any number of NOTs, so that in "NOT (5 < Nr)" the inner comparison is turned
    // as well.
    while (token->TokenType == etUNARY && token->TokenOperator == eoNOT)
        token = token->LeftExpToken.get();
    // The range test relies on the comparison operators lying next to each other in the
    // enumeration, from eoEQ to eoLE. A comparison with columns on both sides, such as "Nr <
    // Amount", stays as it is.
    if (token->TokenType == etBINARY && token->TokenOperator >= eoEQ &&
        token->TokenOperator <= eoLE && !ExprHasFieldReference(*token->LeftExpToken) &&
        ExprHasFieldReference(*token->RightExpToken))
        ReverseCompareToken(*token);
}

TKarteiExprTokenPtr ParseFilterExpression(TKarteiCursor& cursor, std::string_view filterExpr,
                                          const TKarteiFilterOptions& options) {
    auto parser = CreateForCursor<TKarteiExprParser>(cursor);
    parser.SetExpression(filterExpr, 1, 1);
    parser.NextToken();
    TKarteiExprTokenPtr tree = parser.ParseExpression1(pmAllowExtPredicates);

    auto verifier = CreateForCursor<TKarteiExprVerifier>(cursor);
    verifier.OnVerifyField = [&](TKarteiExprToken& column) {
        return ResolveColumn(cursor, column);
    };
    verifier.VerifyExpression(tree, true, true, false);
    // The type of the whole expression is tested after verification, which has by then given the
    // columns their types through ResolveColumn.
    if (tree->DataType != dtBoolean)
        RaiseInvalidFilter(cursor, "filter expression must be a boolean expression", *tree);
    PutColumnLeft(*tree);
    return PrepareFilterTokens(*tree, cursor.LocaleID(), options.CaseInsensitive,
                               options.NoPartialMatch, nullptr);
}

// Connects the columns of a condition with the cursor's text index, which TEXTSEARCH needs. Throws
// if a column is invalid: the condition may come from another PC.
void BindColumns(const TKarteiCursor& cursor, TKarteiExprToken& token) {
    const auto check = [&](const TKarteiExprTokenPtr& operand) {
        if (operand) BindColumns(cursor, *operand);
    };
    // A field number alone could name a different column in this table, so the type noted in the
    // token must also agree with the definition. A data source that is already set is kept.
    if (token.TokenType == etFIELD) {
        if (cursor.GetPhysicalFieldDefinition(token.FieldNumber).DataType != token.DataType)
            RaiseInvalidFilter(cursor, "invalid filter specified", token);
        if (!token.DataSource) token.DataSource = &cursor.TextIndex();
    }
    check(token.LeftExpToken);
    check(token.RightExpToken);
    for (const TKarteiExprTokenPtr& argument : token.ArgumentExpTokens) check(argument);
}

} // namespace

int AddFilter(TKarteiCursor& cursor, std::string_view filterExpr,
              const TKarteiFilterOptions& options) {
    return AddFilter(cursor, ParseFilterExpression(cursor, filterExpr, options), options);
}

int AddFilter(TKarteiCursor& cursor, TKarteiExprTokenPtr filterTokens,
              const TKarteiFilterOptions& options) {
    // Runs before the remote branch too, so an invalid condition is refused here and not sent.
    BindColumns(cursor, *filterTokens);
    // A remote cursor takes over the tokens and returns the handle. No local filter is created in
    // that case.
    if (auto* remote = cursor.Remote())
        return remote->AddCondition(std::move(filterTokens), options);
    auto read = cursor.ReadAccess();
    auto changes = cursor.PostponeChanges();
    // The constructor already rates the condition by the cursor's indexes, which is why it runs
    // between obtaining read access and the Run calls below.
    auto filter =
        std::make_unique<TKarteiExpressionFilter>(cursor, std::move(filterTokens), options);
    // Run is called in reverse order: the postponed changes were requested under read access, so
    // they come first.
    changes.Run();
    read.Run();
    return cursor.AddFilter(std::move(filter));
}

TKarteiOptimizeLevel GetExpressionOptimizeLevel(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                                bool calculateCosts) {
    auto read = cursor.ReadAccess();
    auto changes = cursor.PostponeChanges();
    // Besides returning the level, this overwrites the ratings stored in the tokens of the
    // condition.
    const TKarteiOptimizeLevel level = RateExpression(cursor, condition, calculateCosts);
    changes.Run();
    read.Run();
    return level;
}

void ResetFilter(TKarteiCursor& cursor, int filterHandle, const std::uint8_t* record,
                 const TKarteiEvaluateFieldEvent& onField, int localeID, bool forceReset) {
    auto read = cursor.ReadAccess();
    TKarteiFilter& filter = cursor.FindFilter(filterHandle);
    auto* const condition = dynamic_cast<TKarteiExpressionFilter*>(&filter);
    // Must precede ActivateFilter, since it puts the new values into the condition and deletes the
    // record sets that depended on them. For another kind of filter the cast gives null, and only
    // its inactive state leads to activation.
    const bool changed =
        condition && condition->ResetFilterExpression(record, onField, localeID, forceReset);
    if (changed || !filter.IsActive) cursor.ActivateFilter(filterHandle);
    read.Run();
}

} // namespace kartei
