// Parses the text of an expression into a tree of tokens. Checks the syntax, but not the types (see
// TKarteiExprVerifier).
//
//     parser.SetExpression("Nr > 5 AND Team = 'A'", 1, 1);
//     parser.NextToken();
//     TKarteiExprTokenPtr tree = parser.ParseExpression1(pmAllowExtPredicates);
//
// Parsing ends before the first token that can't belong to the expression. The caller must check
// that token.
#pragma once

#include "engine/expression/ExprScanner.h"
#include "engine/expression/ExprToken.h"

#include <string>
#include <string_view>
#include <vector>

namespace kartei {

struct TKarteiExprFunction;

enum TKarteiParseModifiers : unsigned {
    pmAllowAggregates = 1,
    pmAllowAllFields = 2,     // "*", which can only stand first
    pmAllowExtPredicates = 4, // LIKE, IN, BETWEEN, IS NULL
    pmAllowParameters = 8,    // "?"
    pmAllowSubSelects = 16,
    pmAllowTableQualifier = 32 // table.column
};
using TKarteiParseOptions = unsigned; // TKarteiParseModifiers joined by "|"

class TKarteiExprParser : public TKarteiExprScanner {
public:
    // The query that contains the expression, needed for sub-selects. Null for filters.
    TKarteiSubSelectSource* ObjectContext = nullptr;
    // If set, the parser appends the token of each "?" to this list. The parsed trees own the
    // tokens, so after an error some pointers may be invalid.
    std::vector<TKarteiExprToken*>* ConstantParameters = nullptr;
    std::string TableExtension = ".dat"; // removed from a table's name before a column

    void SetExpression(std::string_view text, int lineOffset, int columnOffset);

    // The levels of precedence, from OR down to a single operand.
    TKarteiExprTokenPtr ParseExpression1(TKarteiParseOptions options); // OR
    TKarteiExprTokenPtr ParseExpression2(TKarteiParseOptions options); // AND
    TKarteiExprTokenPtr ParseExpression3(TKarteiParseOptions options); // NOT
    TKarteiExprTokenPtr ParseExpression4(TKarteiParseOptions options); // one comparison at most
    TKarteiExprTokenPtr ParseExpression5(TKarteiParseOptions options); // + - ||
    TKarteiExprTokenPtr ParseExpression6(TKarteiParseOptions options); // * / MOD
    TKarteiExprTokenPtr ParseExpression7(TKarteiParseOptions options); // one sign at most
    TKarteiExprTokenPtr ParseExpression8(TKarteiParseOptions options);

    // Parses the name of an SQL data type into the token. Its length, or precision and scale,
    // become arguments 1 and 2. If there is no type, returns false if ignoreMissing, otherwise
    // throws.
    bool ParseDataTypeExpression(TKarteiExprToken& token, TKarteiParseOptions options,
                                 bool ignoreMissing = false);

    // Returns a new token, with the text from the token marked by MarkSaveToken to the current one.
    TKarteiExprTokenPtr GetNewExpToken() const;

private:
    using TLevel = TKarteiExprTokenPtr (TKarteiExprParser::*)(TKarteiParseOptions options);

    auto EnterNesting();
    TKarteiExprTokenPtr NewToken(TKarteiExprTokenType type, TKarteiExprOperator op);
    TKarteiExprTokenPtr NewConstant(int dataType, int subType, int dataSize);
    void CheckNotAsterisk(const TKarteiExprToken& operand) const;
    void CheckHeight(TKarteiExprToken& token, const TKarteiExprToken& operand) const;
    TKarteiExprTokenPtr CopyOperand(const TKarteiExprToken& operand);
    void AddArgument(TKarteiExprToken& token, TKarteiExprTokenPtr argument) const;

    // The current token must be the operator's last character or word.
    TKarteiExprTokenPtr ParseRestOfBinaryOperation(TKarteiExprTokenPtr token,
                                                   TKarteiExprTokenPtr left, TLevel level,
                                                   TKarteiParseOptions options);

    // These return null and don't change `left` if the current token begins something else.
    TKarteiExprTokenPtr ParseComparison(TKarteiExprTokenPtr& left, TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseIsNull(TKarteiExprTokenPtr& left, TKarteiParseOptions options);
    TKarteiExprTokenPtr ParsePredicate(TKarteiExprTokenPtr& left, TKarteiParseOptions options);
    void ParseInList(TKarteiExprToken& predicate, TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseSubSelect(TKarteiParseOptions options);

    TKarteiExprTokenPtr ParseWord(TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseConstantWord(); // null if it isn't NULL, TRUE or FALSE
    TKarteiExprTokenPtr ParseColumn(TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseAllFields(TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseParameter(TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseString();
    TKarteiExprTokenPtr ParseCharacterCode();
    TKarteiExprTokenPtr ParseNumber();

    TKarteiExprTokenPtr ParseFunction(const TKarteiExprFunction& function,
                                      TKarteiParseOptions options);
    void ParseArguments(TKarteiExprToken& token, std::string_view form,
                        TKarteiParseOptions options);
    void ParseArgument(TKarteiExprToken& token, char kind, TKarteiParseOptions options);
    void ParseArgumentKeyword(TKarteiExprToken& token);
    void ParseOptionalParentheses(TKarteiExprToken& token, TKarteiParseOptions options);
    void ParseCase(TKarteiExprToken& token, TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseCaseTest(const TKarteiExprToken* value, TKarteiParseOptions options);
    TKarteiExprTokenPtr ParseCustomFunction(const TKarteiFunctionDefinition& definition,
                                            TKarteiParseOptions options);

    int FNesting = 0; // number of enclosing expressions
    std::size_t FCopiedTokens = 0;
};

} // namespace kartei
