// One item of the select list: a column, an aggregate, or an expression with or without aggregates.
#include "engine/sql/parser/StatementParser.h"

#include "engine/expression/ExprTree.h"

namespace kartei {

namespace {

TKarteiResultCalculation CalculationOf(const TKarteiExprToken& token) {
    static const std::pair<TKarteiExprOperator, TKarteiResultCalculation> calculations[] = {
        {eoSUM, rcSum}, {eoRUNSUM, rcRunSum}, {eoCOUNT, rcCount},   {eoMIN, rcMin},
        {eoMAX, rcMax}, {eoAVG, rcAvg},       {eoSTDDEV, rcStdDev}, {eoLIST, rcList},
    };
    for (const auto& [op, calculation] : calculations)
        if (token.TokenOperator == op) return calculation;
    return rcNone;
}

} // namespace

void TKarteiStatementParser::ParseResultColumn(TKarteiResultField& field) {
    // The literal read below comes from this mark, so the mark must be set before the expression
    // is parsed.
    FParser.MarkExpression();
    field.ExpressionTokens = FParser.ParseExpression1(pmAllowAggregates | pmAllowAllFields |
                                                      pmAllowExtPredicates | pmAllowTableQualifier);
    // The word AS may be left out. In "SELECT A B FROM T", B names the result, while in "SELECT A
    // FROM T" the word FROM is kept out of the item by the list here.
    if (FParser.SkipSymbol("AS") ||
        (FParser.TokenIsSymbol() && !IsTokenOneOf({"INTO", "FROM", "WHERE"})))
        field.ResultExpressionTokens = ParseColumn(pmAllowTableQualifier);
    field.ExpressionLiteral = FParser.ExpressionAsString();

    TKarteiExprToken& token = *field.ExpressionTokens;
    // A plain column passes its own name on to the result. The name "*" is left out, because it
    // stands for the columns of a table and can't name one result column.
    if (token.TokenType == etFIELD) {
        field.CopyNames(token);
        if (field.FieldName != "*") field.ResultName = field.FieldName;
    } else if (CalculationOf(token) != rcNone) {
        SetAggregateCalculation(field);
    } else {
        field.IsExpression = true;
        field.IsAggregateExpression = ExprHasAggregate(token);
        if (field.IsAggregateExpression) CheckAggregateExpression(token);
    }
    // An explicit name is applied last, so that it replaces a name taken from the column above.
    if (!field.ResultExpressionTokens) return;
    field.ResultName = field.ResultExpressionTokens->FieldName;
    field.AutoResultName = false;
}

// The field's expression must be an aggregate call.
void TKarteiStatementParser::SetAggregateCalculation(TKarteiResultField& field) {
    const TKarteiExprToken& call = *field.ExpressionTokens;
    // The arguments are searched at any depth that ExprHasAggregate covers, so SUM(MAX(A)) is
    // rejected. CheckAggregateExpression stops at an aggregate call and relies on this check for
    // what lies inside.
    for (const auto& argument : call.ArgumentExpTokens)
        if (ExprHasAggregate(*argument))
            FVerifier.GeneralError(call.Line, call.Column,
                                   "Invalid nesting of aggregate functions");
    field.CalculationType = CalculationOf(call);
    if (field.CalculationType == rcList) {
        // Arguments count from 0, so this is the optional second one. It is evaluated during
        // parsing and therefore can't depend on a row. EvaluateText takes over the tree it gets,
        // hence the copy.
        const TKarteiExprToken* const separator = call.GetArgumentExpToken(1);
        field.ListSeparator = separator ? EvaluateText(CopyExprTokens(separator)) : ",";
    }
    const TKarteiExprToken& argument = *call.GetArgumentExpToken(0);
    // SUM(A) takes over the names of A, while SUM(A * 2) has no column name to take and is marked
    // as an expression.
    field.IsExpression = argument.TokenType != etFIELD;
    if (!field.IsExpression) field.CopyNames(argument);
}

// Each aggregate call in the expression gets a hidden column that computes it.
void TKarteiStatementParser::CheckAggregateExpression(TKarteiExprToken& token) {
    // The walk returns at each aggregate call, so a column found here lies outside of them. SUM(A)
    // + 1 passes, but SUM(A) + B fails at B.
    if (token.TokenType == etFIELD)
        FVerifier.GeneralError(token, "Invalid use of non-aggregated column in expression");
    if (CalculationOf(token) != rcNone) {
        TKarteiResultField& field = AddItem(FQuery.HiddenResultFields);
        field.IsHidden = true;
        // The hidden column gets its own copy, because the token stays in the tree of the visible
        // expression.
        field.ExpressionTokens = CopyExprTokens(&token);
        field.ExpressionLiteral = ExprTokensToText(&token);
        SetAggregateCalculation(field);
        // Links the call to the column that computes it. AddItem allocates each item separately,
        // so this address stays valid when the list of hidden columns grows.
        token.DataSource = &field;
        return;
    }
    for (const auto* operand : {&token.LeftExpToken, &token.RightExpToken})
        if (*operand) CheckAggregateExpression(**operand);
    for (const auto& argument : token.ArgumentExpTokens)
        if (argument) CheckAggregateExpression(*argument);
}

} // namespace kartei
