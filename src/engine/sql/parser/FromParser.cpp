// Parses what SELECT, UPDATE and DELETE have in common: tables, joins and WHERE.
#include "engine/sql/parser/StatementParser.h"

#include "engine/support/text/TextRoutines.h"

namespace kartei {

TKarteiSourceTable& TKarteiStatementParser::ParseSourceTable() {
    // The position has to be taken before ParseTableName() moves past the name, as later errors
    // about the table point to it.
    const int line = FParser.CurLine();
    const int column = FParser.GetCurColumn();
    // The test comes before the table is added, so 128 tables are accepted and the 129th raises
    // the error.
    if (FQuery.SourceTables.size() == MaxSourceTableCount)
        FVerifier.GeneralError(line, column,
                               "Maximum number of tables (" + std::to_string(MaxSourceTableCount) +
                                   ") exceeded");
    auto table = std::make_unique<TKarteiSourceTable>(FQuery, ParseTableName());
    table->OutputOrder = static_cast<int>(FQuery.SourceTables.size()) + 1;
    table->Line = line;
    table->Column = column;
    // The query owns the table through a unique_ptr. The returned reference, and the pointer that
    // a join keeps in TargetTable, therefore survive the growth of the vector.
    return *FQuery.SourceTables.emplace_back(std::move(table));
}

// Returns whether the current word is a table's correlation name without AS. `following` has the
// keywords that may stand there instead.
bool TKarteiStatementParser::IsCorrelationName(TWords following) const {
    if (!FParser.TokenIsSymbol() || FParser.CheckTokenSymbol("EXCLUSIVE") ||
        IsTokenOneOf(following))
        return false;
    // In INSERT INTO t SELECT * FROM a COMMIT FLUSH, COMMIT belongs to the INSERT and mustn't
    // become the alias of a. A query merged with another one looks at its parent for this, since
    // the parent holds the sub-select type. Elsewhere COMMIT can be an alias unless the caller
    // lists it.
    const TKarteiQueryManager& first = FQuery.MergeType == mtNone ? FQuery : *FQuery.ParentQuery;
    return first.SubSelectType != stInsertSelect || !FParser.CheckTokenSymbol("COMMIT");
}

void TKarteiStatementParser::ParseCorrelationNameAndExclusive(TKarteiSourceTable& table,
                                                              TWords following) {
    // After AS a name is mandatory; without AS, the word is tested first.
    if (FParser.SkipSymbol("AS") || IsCorrelationName(following))
        table.AliasName = ParseName("table correlation name");
    table.Exclusive = FParser.SkipSymbol("EXCLUSIVE");
    // The check has to wait for the alias, which starts out as the table's name: FROM a, a is
    // rejected, but FROM a, a AS b passes.
    CheckDuplicateCorrelationName(table);
}

void TKarteiStatementParser::CheckDuplicateCorrelationName(const TKarteiSourceTable& table) const {
    for (const auto& other : FQuery.SourceTables)
        if (other.get() != &table && SameName(other->AliasName, table.AliasName))
            FVerifier.GeneralError(other->Line, other->Column,
                                   "Duplicate table or table correlation name " + table.AliasName);
}

void TKarteiStatementParser::ParseFromItems(TWords following) {
    // Opening parentheses are only counted, and ParseJoinClauses() counts them down after each ON
    // condition. For ((a JOIN b ON x) JOIN c ON y) the count goes from 2 to 1 after x and to 0
    // after y. In (a) no join follows, so it stays at 1 and is rejected below.
    int openParentheses = 0;
    for (bool isFirst = true; isFirst || FParser.SkipToken(','); isFirst = false) {
        while (FParser.SkipToken('(')) openParentheses++;
        // The updated table was added when UPDATE was parsed. Adding it again would make it a
        // duplicate, so its repetition is only compared.
        if (isFirst && FQuery.QueryType == sqUpdate)
            ParseUpdatedTableAgain(following);
        else
            ParseCorrelationNameAndExclusive(ParseSourceTable(), following);
        ParseJoinClauses(openParentheses);
    }
    // Rejects parentheses around anything but joins.
    if (openParentheses > 0 && FParser.CheckToken(')'))
        FParser.ExpectedExpressionError("end of statement");
    if (openParentheses > 0) FParser.ExpectedTokenError(')');
    // Tables separated by commas count as joined too, even without a JOIN clause.
    FQuery.JoinedResult = FQuery.SourceTables.size() > 1;
}

// Parses the first table after FROM in an UPDATE: it must be the updated table.
void TKarteiStatementParser::ParseUpdatedTableAgain(TWords following) {
    TKarteiSourceTable& table = FQuery.MasterSourceTable();
    FParser.MarkSaveToken();
    const TKarteiTableLocation place = ResolveTableReference(FQuery.Database(), ParseTableName());
    if (!SameName(place.TableName, table.TableName()))
        FParser.ExpectedExpressionError("UPDATE table name", true);
    // A repeated alias must be the one given after UPDATE, or the table's name if none was given.
    // It is checked and then skipped, not stored.
    if (FParser.SkipSymbol("AS") || IsCorrelationName(following)) {
        if (FParser.TokenIsSymbol() && !SameName(FParser.TokenAsString(), table.AliasName))
            FParser.ExpectedExpressionError("UPDATE table correlation name");
        ParseName("table correlation name");
    }
    // With |=, an EXCLUSIVE written after UPDATE isn't lost when it is missing here.
    table.Exclusive |= FParser.SkipSymbol("EXCLUSIVE");
}

void TKarteiStatementParser::ParseJoinClauses(int& openParentheses) {
    TKarteiJoinType type = ParseJoinType();
    // Returns with the count untouched, so that ParseFromItems() can report parentheses that
    // enclose no join.
    if (type == jtNone) return;
    for (; type != jtNone; type = ParseJoinType()) {
        TKarteiSourceTable& table = ParseSourceTable();
        ParseCorrelationNameAndExclusive(table, {"ON"});
        FParser.ErrorIfNotSkipSymbol("ON");
        TKarteiJoinExpression& join = AddItem(FQuery.JoinExpressions);
        join.JoinType = type;
        join.TargetTable = &table;
        join.JoinTokens = FParser.ParseExpression1(pmAllowExtPredicates | pmAllowParameters |
                                                   pmAllowTableQualifier);
        while (openParentheses > 0 && FParser.SkipToken(')')) openParentheses--;
    }
    if (FParser.CheckTokenSymbol("FULL")) FParser.InvalidExpressionError();
    if (openParentheses > 0) FParser.ExpectedTokenError(')');
}

TKarteiJoinType TKarteiStatementParser::ParseJoinType() {
    // Stands for INNER JOIN as well as a bare JOIN. JOIN is only looked at in the test below,
    // because it is consumed in one place for all join types. If no join starts here, nothing is
    // consumed.
    TKarteiJoinType type = jtInner;
    if (IsTokenOneOf({"LEFT", "RIGHT"})) {
        type = FParser.CheckTokenSymbol("LEFT") ? jtLeftOuter : jtRightOuter;
        FParser.NextToken();
        FParser.SkipSymbol("OUTER");
    } else if (!FParser.SkipSymbol("INNER") && !FParser.CheckTokenSymbol("JOIN")) {
        return jtNone;
    }
    FParser.ErrorIfNotSkipSymbol("JOIN");
    return type;
}

void TKarteiStatementParser::ParseWhereClause() {
    if (!FParser.SkipSymbol("WHERE")) return;
    // Sub-selects are allowed in WHERE, unlike in the ON conditions of joins.
    FQuery.WhereExpressionTokens = FParser.ParseExpression1(
        pmAllowExtPredicates | pmAllowParameters | pmAllowSubSelects | pmAllowTableQualifier);
}

void TKarteiStatementParser::ParseOptimizerSwitches() {
    // A switch that is already set in the query stays set when its word is absent. The words are
    // expected in this order.
    FQuery.NoJoinOptimizations |= FParser.SkipSymbol("NOJOINOPTIMIZE");
    FQuery.JoinOptimizeCosts |= FParser.SkipSymbol("JOINOPTIMIZECOSTS");
    FQuery.NoWhereJoins |= FParser.SkipSymbol("NOWHEREJOINS");
}

} // namespace kartei
