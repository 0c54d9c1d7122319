// SELECT [ALL] [DISTINCT] items [INTO table] FROM tables [WHERE] [GROUP BY] [HAVING] [ORDER BY]
//     [TOP n] [LOCALE] [ENCRYPTED WITH] [switches] { UNION | INTERSECT | EXCEPT select }
//
// After the last of several SELECTs, ORDER BY and what follows apply to the combined result.
#include "engine/sql/parser/StatementParser.h"

#include "engine/expression/ValueConversions.h"

namespace kartei {

// SELECT itself has been consumed by ParseStatementType. The calls below follow the order of the
// clauses in the text, and a clause that is absent consumes nothing.
void TKarteiStatementParser::ParseSelect() {
    if (FParser.CheckToken('@')) return ParseIdentityVariable();
    FParser.SkipSymbol("ALL");
    FQuery.DistinctResult = FParser.SkipSymbol("DISTINCT");
    ParseSelectList();
    ParseIntoClause();
    FParser.ErrorIfNotSkipSymbol("FROM");
    ParseFromItems({"LEFT", "RIGHT", "INNER", "JOIN", "WHERE", "ORDER", "GROUP", "HAVING", "TOP",
                    "RANGE", "ENCRYPTED", "LOCALE", "NOJOINOPTIMIZE", "JOINOPTIMIZECOSTS",
                    "NOWHEREJOINS", "UNION", "INTERSECT", "EXCEPT"});
    ParseWhereClause();
    ParseGroupByClause();
    ParseHavingClause();
    // Only the SELECTs that ParseMergeQueries creates have another merge type. They leave ORDER BY
    // unread: in "SELECT A FROM T UNION SELECT B FROM U ORDER BY 1", the second SELECT ends before
    // ORDER, and the first query takes the clause for the combined result.
    const bool isFirst = FQuery.MergeType == mtNone;
    if (isFirst) ParseOrderByClause();
    ParseSelectOptions();
    // The bracket must close before a merge word is looked for. "(SELECT A FROM T) UNION SELECT B
    // FROM U" is therefore accepted, and the bracket encloses the first SELECT alone.
    if (FUsingParentheses) FParser.ErrorIfNotSkipToken(')');
    // An ORDER BY ends the chain, so a UNION after it isn't consumed here. In an outermost query,
    // ParseEndOfStatement then reports it.
    if (isFirst && FQuery.OrderByFields.empty()) ParseMergeQueries();
    // This has to wait for the merges, since they can still bring an ORDER BY for the combined
    // result. An order given in the text is kept.
    if (FQuery.SubSelectType == stSubSelect && FQuery.OrderByFields.empty())
        AddOrderByFirstColumn();
}

// SELECT @@IDENTITY can't be an inner query, because it has no column.
void TKarteiStatementParser::ParseIdentityVariable() {
    // Both tests come before the "@" is consumed, so the error arises at the variable itself.
    if (FQuery.ParentQuery || FUsingParentheses) FParser.InvalidExpressionError();
    FParser.NextToken();
    FParser.ErrorIfNotSkipToken('@');
    FParser.ErrorIfNotSkipSymbol("IDENTITY");
    FQuery.IdentityOnly = true;
}

void TKarteiStatementParser::ParseSelectList() {
    // The list needs at least one item, and a comma must be followed by another one.
    do ParseResultColumn(AddItem(FQuery.ResultFields));
    while (FParser.SkipToken(','));
    const TKarteiResultField& first = *FQuery.ResultFields.front();
    // The calculation has to be tested too, because an aggregate can copy the name "*" from its
    // argument. "SELECT *, A" has two items and doesn't count as selecting all columns.
    FQuery.SelectAllColumns = FQuery.ResultFields.size() == 1 && first.FieldName == "*" &&
                              first.CalculationType == rcNone;
}

void TKarteiStatementParser::ParseIntoClause() {
    if (!FParser.CheckTokenSymbol("INTO")) return;
    // Merged SELECTs are created with the first query as their parent, so INTO is refused in them
    // as well as in sub-selects.
    if (FQuery.ParentQuery) FParser.InvalidExpressionError();
    FParser.NextToken();
    FQuery.ResultTableName = ParseTableName();
}

void TKarteiStatementParser::ParseGroupByClause() {
    if (!SkipWordsIfFirstMatches("GROUP", {"BY"})) return;
    // The null pointer means that no ASC or DESC is read for a grouping column.
    do ParseColumnOrNumber(AddItem(FQuery.GroupByFields), nullptr);
    while (FParser.SkipToken(','));
}

void TKarteiStatementParser::ParseHavingClause() {
    if (!FParser.SkipSymbol("HAVING")) return;
    FQuery.HavingExpressionTokens =
        FParser.ParseExpression1(pmAllowAggregates | pmAllowExtPredicates | pmAllowTableQualifier);
}

void TKarteiStatementParser::ParseOrderByClause() {
    if (!SkipWordsIfFirstMatches("ORDER", {"BY"})) return;
    do {
        TKarteiOrderByField& field = AddItem(FQuery.OrderByFields);
        ParseColumnOrNumber(field, &field.Descending);
    } while (FParser.SkipToken(','));
    // NOCASE is read once, after the last column, and holds for the whole order. It can't be given
    // for a single column.
    FQuery.OrderByCaseInsensitive = FParser.SkipSymbol("NOCASE");
}

// Reads a column given by name or by its position in the result. The direction is read only if
// `descending` isn't null.
void TKarteiStatementParser::ParseColumnOrNumber(TKarteiColumnItem& item, bool* descending) {
    FParser.MarkExpression();
    item.ExpressionTokens = FParser.ParseExpression8(pmAllowTableQualifier);
    if (descending) *descending = ParseDescending();
    item.ExpressionLiteral = FParser.ExpressionAsString();
    const TKarteiExprToken& token = *item.ExpressionTokens;
    FVerifier.CheckTokenTypes(token, {etFIELD, etCONST});
    // "ORDER BY Name" ends here with the names copied. "ORDER BY 2" goes on and sets FieldNum to
    // 2.
    if (token.TokenType == etFIELD) return item.CopyNames(token);

    FVerifier.CheckFamily(token, tfInteger, false);
    // The limit is tested on the wide value, because converting a double that doesn't fit into 16
    // bits is undefined. 65535 is accepted, and 65536 is an error.
    const double number = GetFloatFromBuffer(token.DataType, token.Value.Data());
    if (number > UINT16_MAX) FVerifier.ExpectedExpressionError(token, "column number");
    item.FieldNum = static_cast<std::uint16_t>(number);
}

// Sorts the sub-select of IN, so that IN can look up values by index.
void TKarteiStatementParser::AddOrderByFirstColumn() {
    // Records that the order was added here and doesn't come from the text.
    FQuery.AutoOrderedResult = true;
    TKarteiOrderByField& field = AddItem(FQuery.OrderByFields);
    field.FieldNum = 1;
    field.ExpressionLiteral = "1";
    FParser.MarkSaveToken();
    field.ExpressionTokens = FParser.GetNewExpToken();
    // Builds by hand what ParseColumnOrNumber makes of "ORDER BY 1": a constant token, its literal
    // and the field number. The size given to SetType must match the type that is stored in the
    // value.
    TKarteiExprToken& number = *field.ExpressionTokens;
    number.TokenLiteral = field.ExpressionLiteral;
    number.TokenType = etCONST;
    number.SetType(dtInteger, subNone, sizeof(std::int32_t));
    number.Value.Put<std::int32_t>(field.FieldNum);
}

void TKarteiStatementParser::ParseSelectOptions() {
    if (FParser.SkipSymbol("TOP")) FQuery.TopRows = ParseInteger();
    ParseLocaleClause();
    ParseEncryptedClause();
    ParseOptimizerSwitches();
}

void TKarteiStatementParser::ParseMergeQueries() {
    // The merged SELECTs don't call this method themselves, so for "A UNION B EXCEPT C" both B and
    // C end up in the list of the first query, in the order of the text.
    while (IsTokenOneOf({"UNION", "INTERSECT", "EXCEPT"})) {
        const auto [distinct, all] =
            FParser.CheckTokenSymbol("UNION")    ? std::pair(mtUnion, mtUnionAll)
            : FParser.CheckTokenSymbol("EXCEPT") ? std::pair(mtExcept, mtExceptAll)
                                                 : std::pair(mtIntersect, mtIntersectAll);
        FParser.NextToken();
        TKarteiQueryManager& query = *FQuery.MergeQueries.emplace_back(
            std::make_unique<TKarteiQueryManager>(FQuery.Statement, &FQuery));
        query.WantLiveResult = true;
        // The merge type must be set before ParseQuery, since ParseSelect decides by it whether to
        // read ORDER BY. DISTINCT is the default, so "UNION" and "UNION DISTINCT" give the same
        // type.
        query.MergeType =
            !FParser.SkipSymbol("DISTINCT") && FParser.SkipSymbol("ALL") ? all : distinct;
        // The new parser object shares the token stream, so this loop continues at the first token
        // that the inner SELECT left.
        TKarteiStatementParser(FParser, query).ParseQuery();
    }
    // Without a merge, ParseSelect has already read the clauses below, and they must not be
    // accepted a second time.
    if (FQuery.MergeQueries.empty()) return;
    ParseOrderByClause();
    ParseSelectOptions();
}

} // namespace kartei
