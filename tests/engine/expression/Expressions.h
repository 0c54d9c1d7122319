// Parses and verifies expressions with the columns of an imaginary table.
#pragma once

#include "engine/expression/ExprParser.h"
#include "engine/expression/ExprVerifier.h"

#include <algorithm>
#include <string>

namespace kartei {

// The default of Parse. It allows neither parameters nor aggregates, so tests containing a
// question mark or SUM pass SQLOptions.
inline constexpr TKarteiParseOptions FilterOptions = pmAllowExtPredicates;
inline constexpr TKarteiParseOptions SQLOptions = pmAllowAggregates | pmAllowAllFields |
                                                  pmAllowExtPredicates | pmAllowParameters |
                                                  pmAllowSubSelects | pmAllowTableQualifier;

// For strings, DataSize includes the closing zero, so Name holds 20 characters in its 21 bytes.
struct TTestColumn {
    const char* Name;
    TKarteiDataType DataType;
    TKarteiSubType SubType;
    int DataSize;
    int DataDecimals;
};

// The order matters, because a column's position gives its field number: Name is 1 and Raw is 17.
// New columns belong at the end if the existing numbers are to stay.
inline constexpr TTestColumn TestColumns[] = {
    {"Name", dtString, subNone, 21, 0},     {"Code", dtString, subFixedChar, 4, 0},
    {"Wide", dtString, subWideChar, 11, 0}, {"Nr", dtInteger, subNone, 4, 0},
    {"Id", dtInteger, subAutoInc, 4, 0},    {"Small", dtSmallInt, subNone, 2, 0},
    {"Big", dtLargeInt, subNone, 8, 0},     {"Active", dtBoolean, subNone, 2, 0},
    {"Weight", dtFloat, subNone, 8, 0},     {"Price", dtFloat, subMoney, 8, 0},
    {"Fee", dtBcd, subNone, 34, 2},         {"Born", dtDate, subNone, 4, 0},
    {"Start", dtTime, subNone, 4, 0},       {"Stamp", dtTimestamp, subNone, 8, 0},
    {"Notes", dtBlob, subMemo, 8, 0},       {"Photo", dtBlob, subGraphic, 8, 0},
    {"Raw", dtBytes, subNone, 16, 0},
};

// Plays the part of the table's catalog for the verifier, which calls it through OnVerifyField. A
// match fills in the token's number and type. For an unknown name it returns false and leaves the
// token unchanged, which the verifier reports as "Expected column name".
inline bool VerifyTestColumn(TKarteiExprToken& token) {
    const auto* column =
        std::find_if(std::begin(TestColumns), std::end(TestColumns),
                     [&](const TTestColumn& entry) { return token.FieldName == entry.Name; });
    if (column == std::end(TestColumns)) return false;
    token.FieldNumber = static_cast<std::uint16_t>(column - TestColumns + 1);
    token.SetType(column->DataType, column->SubType, column->DataSize);
    token.DataDecimals = static_cast<std::uint8_t>(column->DataDecimals);
    return true;
}

inline TKarteiExprTokenPtr Parse(std::string_view text,
                                 TKarteiParseOptions options = FilterOptions) {
    TKarteiExprParser parser;
    parser.SetExpression(text, 1, 1);
    // Loads the first token, from which ParseExpression1 starts.
    parser.NextToken();
    return parser.ParseExpression1(options);
}

// Takes the pointer by reference because verifying can replace the root: Active becomes the left
// operand of a new comparison with TRUE.
inline void Verify(TKarteiExprTokenPtr& tree) {
    TKarteiExprVerifier verifier;
    verifier.OnVerifyField = VerifyTestColumn;
    verifier.VerifyExpression(tree, true, true, false);
}

// Parses and checks the text, as a filter does.
inline TKarteiExprTokenPtr ParseAndVerify(std::string_view text) {
    TKarteiExprTokenPtr tree = Parse(text);
    Verify(tree);
    return tree;
}

// Returns the expression with all parentheses: "(a OR (b AND c))".
inline std::string Shape(const TKarteiExprToken* token) {
    // A missing operand prints as nothing, so incomplete trees can be shown too.
    if (!token) return "";
    const auto& arguments = token->ArgumentExpTokens;
    std::string text;
    // The arguments are joined for every node but printed just for etEXTBINARY and etFUNC. Other
    // kinds show their operands or only their literal.
    for (std::size_t i = 0; i < arguments.size(); ++i) {
        text += (i ? ", " : "") + Shape(arguments[i].get());
    }
    switch (token->TokenType) {
    case etUNARY:
        return (token->TokenOperator == eoNOT     ? "NOT "
                : token->TokenOperator == eoMINUS ? "-"
                                                  : "+") +
               Shape(token->LeftExpToken.get());
    case etBINARY:
    case etCOMPARE:
        return "(" + Shape(token->LeftExpToken.get()) + " " + token->TokenLiteral + " " +
               Shape(token->RightExpToken.get()) + ")";
    case etEXTBINARY:
    case etFUNC:
        return token->TokenLiteral + "[" + text + "]";
    default:
        return token->TokenLiteral;
    }
}

} // namespace kartei
