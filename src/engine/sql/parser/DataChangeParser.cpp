// INSERT INTO table [(columns)] VALUES (values) | select | (select) [COMMIT …]
// UPDATE table SET column = value, … [FROM tables] [WHERE] [COMMIT …] [switches]
// DELETE FROM tables [WHERE] [COMMIT …] [switches]
#include "engine/sql/parser/StatementParser.h"

namespace kartei {

void TKarteiStatementParser::ParseInsert() {
    FParser.ErrorIfNotSkipSymbol("INTO");
    ParseCorrelationNameAndExclusive(ParseSourceTable(), {"VALUES", "SELECT"});
    // This parenthesis may open the column list or enclose the SELECT; the word after it decides.
    // After a column list the flag is set anew, so INSERT INTO t (a, b) (SELECT …) is read with
    // both pairs.
    bool inParentheses = FParser.SkipToken('(');
    if (inParentheses && !FParser.CheckTokenSymbol("SELECT")) {
        do ParseUpdateColumn();
        while (FParser.SkipToken(','));
        FParser.ErrorIfNotSkipToken(')');
        inParentheses = FParser.SkipToken('(');
    } else {
        AddStarColumn();
    }
    if (!inParentheses && FParser.SkipSymbol("VALUES")) {
        FParser.ErrorIfNotSkipToken('(');
        do ParseUpdateValue(pmAllowExtPredicates | pmAllowParameters);
        while (FParser.SkipToken(','));
        FParser.ErrorIfNotSkipToken(')');
    } else {
        if (!inParentheses && !FParser.CheckTokenSymbol("SELECT"))
            FParser.ExpectedExpressionError("VALUES or SELECT");
        FParser.ErrorIfNotSymbol("SELECT");
        // The sub-query gets a statement parser of its own on the same FParser, so parsing goes on
        // here at the token after the SELECT.
        TKarteiStatementParser(FParser, FQuery.AddSubQuery(stInsertSelect)).ParseQuery();
        if (inParentheses) FParser.ErrorIfNotSkipToken(')');
    }
    ParseCommitClause();
}

// Builds the token by hand, since the text has no star to parse. With VALUES (1, 2) there is then
// one update column for two values, so they can't be paired by position until the star is
// expanded.
void TKarteiStatementParser::AddStarColumn() {
    TKarteiUpdateField& all = AddItem(FQuery.UpdateFields);
    FParser.MarkSaveToken();
    all.ExpressionTokens = FParser.GetNewExpToken();
    all.ExpressionTokens->TokenType = etFIELD;
    all.ExpressionTokens->TokenLiteral = all.ExpressionTokens->FieldName = "*";
    all.ExpressionLiteral = all.FieldName = "*";
}

void TKarteiStatementParser::ParseUpdate() {
    ParseCorrelationNameAndExclusive(ParseSourceTable(), {"SET"});
    FParser.ErrorIfNotSkipSymbol("SET");
    do {
        // Each pass appends one column and one value, which keeps both lists equally long and in
        // step.
        ParseUpdateColumn();
        FParser.ErrorIfNotSkipToken('=');
        ParseUpdateValue(pmAllowExtPredicates | pmAllowParameters | pmAllowTableQualifier);
    } while (FParser.SkipToken(','));
    ParseFromWhereAndCommit(FParser.SkipSymbol("FROM"));
}

void TKarteiStatementParser::ParseDelete() {
    FParser.ErrorIfNotSkipSymbol("FROM");
    ParseFromWhereAndCommit(true);
}

void TKarteiStatementParser::ParseFromWhereAndCommit(bool hasFrom) {
    // The listed words keep IsCorrelationName() from taking a keyword for an alias. Without WHERE
    // in the list, DELETE FROM t WHERE … would give t the alias WHERE.
    if (hasFrom)
        ParseFromItems({"LEFT", "RIGHT", "INNER", "JOIN", "WHERE", "COMMIT", "NOJOINOPTIMIZE",
                        "JOINOPTIMIZECOSTS", "NOWHEREJOINS"});
    ParseWhereClause();
    ParseCommitClause();
    ParseOptimizerSwitches();
}

void TKarteiStatementParser::ParseUpdateColumn() {
    TKarteiUpdateField& field = AddItem(FQuery.UpdateFields);
    FParser.MarkExpression();
    field.ExpressionTokens = ParseColumn(pmAllowTableQualifier);
    field.ExpressionLiteral = FParser.ExpressionAsString();
    field.CopyNames(*field.ExpressionTokens);
}

void TKarteiStatementParser::ParseUpdateValue(TKarteiParseOptions options) {
    TKarteiUpdateValue& value = AddItem(FQuery.UpdateValues);
    FParser.MarkExpression();
    value.ExpressionTokens = FParser.ParseExpression1(options);
    value.ExpressionLiteral = FParser.ExpressionAsString();
}

void TKarteiStatementParser::ParseCommitClause() {
    if (!FParser.SkipSymbol("COMMIT")) return;
    // Both parts are optional below, so this check is what rejects a bare COMMIT. INTERVAL has to
    // precede FLUSH; without it, CommitInterval keeps its value.
    if (!IsTokenOneOf({"INTERVAL", "FLUSH"}))
        FParser.ExpectedExpressionError("INTERVAL and/or FLUSH");
    if (FParser.SkipSymbol("INTERVAL")) FQuery.CommitInterval = ParseInteger();
    FQuery.CommitFlush = FParser.SkipSymbol("FLUSH");
}

} // namespace kartei
