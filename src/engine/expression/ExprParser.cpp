// Parses operators and single operands. Function calls are in ExprFunctionParser.cpp.
#include "engine/expression/ExprParser.h"

#include "base/Errors.h"
#include "engine/expression/ExprFunctions.h"
#include "engine/expression/ExprTree.h"
#include "engine/files/PathNames.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/text/TextRoutines.h"
#include "engine/support/text/ValueTexts.h"

#include <algorithm>
#include <utility>

namespace kartei {

namespace {

// The deepest nesting of an expression. The stack has room for far more.
constexpr int MaxNesting = 200;

// In "CASE x WHEN …", each WHEN gets a copy of x. If x contains another CASE, the copies multiply.
// So the parser copies at most this many tokens, plus one for each character of the text.
constexpr std::size_t MaxCopiedTokens = 20000;

const char* const TooDeep = "Expression is nested too deeply";

// Counts the node and everything below it. "a + 1" gives 3, and null gives 0.
std::size_t CountTokens(const TKarteiExprToken* token) {
    if (!token) return 0;
    std::size_t count =
        1 + CountTokens(token->LeftExpToken.get()) + CountTokens(token->RightExpToken.get());
    for (const auto& argument : token->ArgumentExpTokens) count += CountTokens(argument.get());
    return count;
}

} // namespace

void TKarteiExprParser::SetExpression(std::string_view text, int lineOffset, int columnOffset) {
    TKarteiExprScanner::SetExpression(text, lineOffset, columnOffset);
    // The limit for copies applies to each text separately. FNesting needs no reset, because its
    // guards count down even when an error is thrown.
    FCopiedTokens = 0;
}

// The caller must keep the returned guard in a variable while it parses, since the guard's end
// lowers the count again. 200 levels are allowed and the next one fails. The return type is
// deduced, so callers have to stand below this definition.
auto TKarteiExprParser::EnterNesting() {
    if (FNesting == MaxNesting) RaiseExprError(TooDeep, CurLine(), GetCurColumn());
    ++FNesting;
    return TKarteiScopeGuard([this] { --FNesting; });
}

TKarteiExprTokenPtr TKarteiExprParser::GetNewExpToken() const {
    auto token = std::make_unique<TKarteiExprToken>();
    token->TokenLiteral = SaveTokenLiteralString();
    token->Line = SavedToken().Line;
    token->Column = SavedToken().Column;
    token->SourceObject = ObjectContext;
    return token;
}

// Returns a node for the current token. Later tokens may add their text to it.
TKarteiExprTokenPtr TKarteiExprParser::NewToken(TKarteiExprTokenType type, TKarteiExprOperator op) {
    MarkSaveToken();
    TKarteiExprTokenPtr token = GetNewExpToken();
    token->TokenType = type;
    token->TokenOperator = op;
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::NewConstant(int dataType, int subType, int dataSize) {
    TKarteiExprTokenPtr token = NewToken(etCONST, eoNOTDEFINED);
    token->SetType(dataType, subType, dataSize);
    return token;
}

// A "*" can be a whole expression, so it is accepted until an operator follows. Then this check
// rejects it as the left operand, as in "* + 1". Right operands don't need it, because they are
// parsed without pmAllowAllFields.
void TKarteiExprParser::CheckNotAsterisk(const TKarteiExprToken& operand) const {
    if (operand.TokenType != etFIELD || operand.FieldName != "*") return;
    RaiseExprError("Invalid expression " + operand.TokenLiteral + " found ", operand.Line,
                   operand.Column);
}

// Keeps track of the tree's height, which FNesting doesn't show: "a + b + c + d" is parsed by a
// loop without deeper nesting, yet each operator puts the tree so far one level lower. Operands of
// heights 3 and 5 give their operator at least 6. The limit is the one that the unpacker applies
// to its levels.
void TKarteiExprParser::CheckHeight(TKarteiExprToken& token,
                                    const TKarteiExprToken& operand) const {
    token.Height = std::max(token.Height, operand.Height + 1);
    if (token.Height > MaxExprLevels) RaiseExprError(TooDeep, operand.Line, operand.Column);
}

TKarteiExprTokenPtr TKarteiExprParser::CopyOperand(const TKarteiExprToken& operand) {
    // Counts before copying, so that copies that multiply are stopped before they take up memory.
    // The count adds up over all copies: with a text of 100 characters, at most 20100 tokens are
    // allowed.
    FCopiedTokens += CountTokens(&operand);
    if (FCopiedTokens > MaxCopiedTokens + GetExpression().size()) {
        RaiseExprError(TooDeep, operand.Line, operand.Column);
    }
    return CopyExprTokens(&operand);
}

void TKarteiExprParser::AddArgument(TKarteiExprToken& token, TKarteiExprTokenPtr argument) const {
    CheckHeight(token, *argument);
    token.ArgumentExpTokens.push_back(std::move(argument));
}

// Expects the operator as the current token. `level` is the next tighter level, so the right
// operand ends at an operator of the same rank. The caller's loop then takes this result as the
// left operand, and "a - b - c" becomes (a - b) - c.
TKarteiExprTokenPtr TKarteiExprParser::ParseRestOfBinaryOperation(TKarteiExprTokenPtr token,
                                                                  TKarteiExprTokenPtr left,
                                                                  TLevel level,
                                                                  TKarteiParseOptions options) {
    CheckNotAsterisk(*left);
    NextToken();
    token->RightExpToken = (this->*level)(options & ~pmAllowAllFields);
    token->LeftExpToken = std::move(left);
    CheckHeight(*token, *token->LeftExpToken);
    CheckHeight(*token, *token->RightExpToken);
    return token;
}

// The levels go from loose to tight binding: 1 is OR, 2 AND, 3 NOT, 4 comparisons and predicates,
// 5 sums, 6 products, 7 signs and 8 single operands. So "a OR b AND c" becomes a OR (b AND c).
TKarteiExprTokenPtr TKarteiExprParser::ParseExpression1(TKarteiParseOptions options) {
    TKarteiExprTokenPtr tree = ParseExpression2(options);
    while (CheckTokenSymbol("OR")) {
        TKarteiExprTokenPtr token = NewToken(etBINARY, eoOR);
        token->SetBooleanType();
        tree = ParseRestOfBinaryOperation(std::move(token), std::move(tree),
                                          &TKarteiExprParser::ParseExpression2, options);
    }
    return tree;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseExpression2(TKarteiParseOptions options) {
    TKarteiExprTokenPtr tree = ParseExpression3(options);
    while (CheckTokenSymbol("AND")) {
        TKarteiExprTokenPtr token = NewToken(etBINARY, eoAND);
        token->SetBooleanType();
        tree = ParseRestOfBinaryOperation(std::move(token), std::move(tree),
                                          &TKarteiExprParser::ParseExpression3, options);
    }
    return tree;
}

// NOT takes in a whole comparison, so "NOT a = 1" becomes NOT (a = 1).
TKarteiExprTokenPtr TKarteiExprParser::ParseExpression3(TKarteiParseOptions options) {
    if (!CheckTokenSymbol("NOT")) return ParseExpression4(options);
    TKarteiExprTokenPtr token = NewToken(etUNARY, eoNOT);
    token->SetBooleanType();
    NextToken();
    token->LeftExpToken = ParseExpression4(options & ~pmAllowAllFields);
    CheckHeight(*token, *token->LeftExpToken);
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseExpression4(TKarteiParseOptions options) {
    TKarteiExprTokenPtr left = ParseExpression5(options);
    for (const auto parse : {&TKarteiExprParser::ParseComparison, &TKarteiExprParser::ParseIsNull,
                             &TKarteiExprParser::ParsePredicate}) {
        // Each of the three returns null and leaves `left` and the current token alone if its
        // operator isn't there, so that the next one can try. Otherwise it moves `left` into its
        // result. The first success ends the loop, so in "a = b = c" the second "=" is left for
        // the caller.
        TKarteiExprTokenPtr token = (this->*parse)(left, options & ~pmAllowAllFields);
        if (!token) continue;
        token->SetBooleanType();
        return token;
    }
    return left;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseComparison(TKarteiExprTokenPtr& left,
                                                       TKarteiParseOptions options) {
    static const struct {
        char First, Second; // blanks may stand between them
        TKarteiExprOperator Operator;
    } comparisons[] = {
        {'=', 0, eoEQ},   {'<', '>', eoNE}, {'<', '=', eoLE}, {'<', 0, eoLT},
        {'>', '<', eoNE}, {'>', '=', eoGE}, {'>', 0, eoGT},
    };
    if (!CheckToken('=') && !CheckToken('<') && !CheckToken('>')) return nullptr;

    const char first = TokenLiteralString()[0];
    TKarteiExprTokenPtr token = NewToken(etBINARY, eoNOTDEFINED);
    CheckNotAsterisk(*left);
    NextToken();
    // Entries with two characters stand before the single one with the same start, so "<" followed
    // by "=" is found as eoLE and not as eoLT. The search needs no check for the end, because each
    // of the three starting characters has an entry with Second 0.
    const auto* found = std::begin(comparisons);
    while (found->First != first || (found->Second && !CheckToken(found->Second))) ++found;
    token->TokenOperator = found->Operator;
    if (found->Second) {
        token->TokenLiteral = SaveTokenLiteralString();
        NextToken();
    }
    token->RightExpToken = ParseExpression5(options);
    token->LeftExpToken = std::move(left);
    CheckHeight(*token, *token->LeftExpToken);
    CheckHeight(*token, *token->RightExpToken);
    return token;
}

// Builds an ordinary comparison with a null constant as the right operand. "x IS NULL" uses eoEQ
// and "x IS NOT NULL" eoNE.
TKarteiExprTokenPtr TKarteiExprParser::ParseIsNull(TKarteiExprTokenPtr& left,
                                                   TKarteiParseOptions options) {
    if (!CheckTokenSymbol("IS")) return nullptr;
    if (!(options & pmAllowExtPredicates)) InvalidExpressionError();
    CheckNotAsterisk(*left);
    TKarteiExprTokenPtr token = NewToken(etBINARY, eoEQ);
    NextToken();
    if (SkipSymbol("NOT")) {
        token->TokenOperator = eoNE;
        ErrorIfNotSymbol("NULL");
    } else if (!CheckTokenSymbol("NULL")) {
        ExpectedExpressionError("NULL or NOT");
    }
    // Has to be taken before NewConstant, which makes NULL the new saved token.
    token->TokenLiteral = SaveTokenLiteralString();

    token->RightExpToken = NewConstant(dtUnknown, subNone, 0);
    token->RightExpToken->TokenLiteral.clear();
    token->RightExpToken->IsNull = true;
    token->LeftExpToken = std::move(left);
    CheckHeight(*token, *token->LeftExpToken);
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParsePredicate(TKarteiExprTokenPtr& left,
                                                      TKarteiParseOptions options) {
    static const struct {
        const char* Word;
        TKarteiExprOperator Operator, Negated;
    } predicates[] = {
        {"BETWEEN", eoBETWEEN, eoNOTBETWEEN},
        {"LIKE", eoLIKE, eoNOTLIKE},
        {"IN", eoIN, eoNOTIN},
    };
    const auto find = [&] {
        return std::find_if(
            std::begin(predicates), std::end(predicates),
            [&](const auto& predicate) { return CheckTokenSymbol(predicate.Word); });
    };
    const bool negated = CheckTokenSymbol("NOT");
    // After an operand, NOT can only start a negated predicate. So once it is there, a missing
    // predicate is an error and no reason to return null.
    if (!negated && find() == std::end(predicates)) return nullptr;
    if (!(options & pmAllowExtPredicates)) InvalidExpressionError();
    CheckNotAsterisk(*left);

    TKarteiExprTokenPtr token = NewToken(etEXTBINARY, eoNOTDEFINED);
    if (negated) NextToken();
    const auto* predicate = find();
    if (predicate == std::end(predicates)) ExpectedExpressionError("expression");
    token->TokenOperator = negated ? predicate->Negated : predicate->Operator;
    token->TokenLiteral = SaveTokenLiteralString();
    NextToken();

    AddArgument(*token, std::move(left));
    if (predicate->Operator == eoIN) {
        ParseInList(*token, options);
        return token;
    }
    // Level 5 stops at AND. A looser level would take the AND in "x BETWEEN 1 AND 5" as the
    // logical operator. The arguments end up as x, 1 and 5.
    AddArgument(*token, ParseExpression5(options));
    if (predicate->Operator == eoBETWEEN) {
        ErrorIfNotSkipSymbol("AND");
        AddArgument(*token, ParseExpression5(options));
    } else if (SkipSymbol("ESCAPE")) {
        // Only LIKE gets here, since IN has returned and BETWEEN took the other branch.
        AddArgument(*token, ParseExpression8(options));
    }
    return token;
}

// Expects the left operand as the first argument already, so "a IN (1, 2)" ends up with a, 1 and
// 2. At least one value is parsed, so an empty list is an error. A SELECT changes the operator and
// adds the sub-select as the only further argument.
void TKarteiExprParser::ParseInList(TKarteiExprToken& predicate, TKarteiParseOptions options) {
    ErrorIfNotSkipToken('(');
    if (CheckTokenSymbol("SELECT")) {
        predicate.TokenOperator = predicate.TokenOperator == eoIN ? eoSUBIN : eoNOTSUBIN;
        AddArgument(predicate, ParseSubSelect(options));
    } else {
        do AddArgument(predicate, ParseExpression5(options));
        while (SkipToken(','));
    }
    ErrorIfNotSkipToken(')');
}

// The result is a field node whose SourceObject is the new sub-select. That object comes from the
// current context, so without one a sub-select is an error.
TKarteiExprTokenPtr TKarteiExprParser::ParseSubSelect(TKarteiParseOptions options) {
    if (!(options & pmAllowSubSelects) || !ObjectContext) InvalidExpressionError();
    const auto nesting = EnterNesting();
    TKarteiExprTokenPtr token = NewToken(etFIELD, eoNOTDEFINED);
    token->SourceObject = &ObjectContext->AddSubSelect();

    // Kept here because parsing the sub-select marks other tokens.
    const TMark start = SavedToken();
    {
        // Nodes created within the sub-select must get it as their SourceObject. The guard brings
        // back the outer context even if the parsing throws.
        const TKarteiScopeGuard restore([this, outer = ObjectContext] { ObjectContext = outer; });
        ObjectContext = token->SourceObject;
        token->SourceObject->ParseSubSelect(*this);
    }
    token->TokenLiteral = TextSince(start);
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseExpression5(TKarteiParseOptions options) {
    TKarteiExprTokenPtr tree = ParseExpression6(options);
    while (CheckToken('+') || CheckToken('-') || CheckToken('|')) {
        TKarteiExprTokenPtr token = NewToken(etBINARY, CheckToken('-') ? eoSUB : eoADD);
        if (SkipToken('|')) { // "||" joins texts, as "+" does
            ErrorIfNotToken('|');
            token->TokenLiteral = SaveTokenLiteralString();
        }
        // The type is that of the left operand, so "1 + 2.5" has an integer type at this point. It
        // must be copied before the next statement moves `tree`.
        token->CopyTypeFrom(*tree);
        tree = ParseRestOfBinaryOperation(std::move(token), std::move(tree),
                                          &TKarteiExprParser::ParseExpression6, options);
    }
    return tree;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseExpression6(TKarteiParseOptions options) {
    TKarteiExprTokenPtr tree = ParseExpression7(options);
    for (;;) {
        // A "*" is a product here because an operand precedes it. Where an operand should start,
        // ParseExpression8 takes it as all fields.
        const TKarteiExprOperator op = CheckToken('*')           ? eoMUL
                                       : CheckToken('/')         ? eoDIV
                                       : CheckTokenSymbol("MOD") ? eoMOD
                                                                 : eoNOTDEFINED;
        if (op == eoNOTDEFINED) return tree;
        TKarteiExprTokenPtr token = NewToken(etBINARY, op);
        token->CopyTypeFrom(*tree);
        tree = ParseRestOfBinaryOperation(std::move(token), std::move(tree),
                                          &TKarteiExprParser::ParseExpression7, options);
    }
}

// A sign binds tighter than a product, so "-a * b" becomes (-a) * b. Its operand is parsed at
// level 8, which knows no signs, so a second sign needs parentheses.
TKarteiExprTokenPtr TKarteiExprParser::ParseExpression7(TKarteiParseOptions options) {
    if (!CheckToken('+') && !CheckToken('-')) return ParseExpression8(options);
    TKarteiExprTokenPtr token = NewToken(etUNARY, CheckToken('+') ? eoPLUS : eoMINUS);
    NextToken();
    token->LeftExpToken = ParseExpression8(options & ~pmAllowAllFields);
    token->TokenLiteral += token->LeftExpToken->TokenLiteral;
    token->CopyTypeFrom(*token->LeftExpToken);
    CheckHeight(*token, *token->LeftExpToken);
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseExpression8(TKarteiParseOptions options) {
    // Parentheses lead back to level 1 and from there to this method again, so counting here
    // limits the recursion through all levels.
    const auto nesting = EnterNesting();
    if (CheckToken(tcIdentifier)) return ParseWord(options);
    if (TokenIsSymbol()) return ParseColumn(options);
    if (TokenIsString()) return ParseString();
    if (CheckToken(tcCharacter)) return ParseCharacterCode();
    if (CheckToken(tcInteger) || CheckToken(tcFloat)) return ParseNumber();
    if (CheckToken('*')) return ParseAllFields(options);
    if (CheckToken('?')) return ParseParameter(options);
    if (!SkipToken('(')) ExpectedExpressionError("expression");
    // Parentheses get no node of their own. They only start again at the loosest level, which
    // makes "(a OR b) AND c" an AND with the OR below it.
    TKarteiExprTokenPtr token = ParseExpression1(options & ~pmAllowAllFields);
    ErrorIfNotSkipToken(')');
    return token;
}

// Constants come first, then built-in functions, those of the host and at last columns, so an
// earlier meaning wins over a later one. `word` is the text of the current token, which
// ParseConstantWord leaves in place when it returns null.
TKarteiExprTokenPtr TKarteiExprParser::ParseWord(TKarteiParseOptions options) {
    if (TKarteiExprTokenPtr constant = ParseConstantWord()) return constant;
    const std::string_view word = TokenLiteralString();
    if (const auto* function = FindExprFunction(word)) return ParseFunction(*function, options);
    if (FunctionHost()) {
        const auto* definition = FunctionHost()->GetFunctionDefinitionByName(word);
        if (definition) return ParseCustomFunction(*definition, options);
    }
    return ParseColumn(options);
}

TKarteiExprTokenPtr TKarteiExprParser::ParseConstantWord() {
    const bool isNull = CheckTokenSymbol("NULL");
    const bool isTrue = CheckTokenSymbol("TRUE");
    if (!isNull && !isTrue && !CheckTokenSymbol("FALSE")) return nullptr;
    TKarteiExprTokenPtr token = NewConstant(dtUnknown, subNone, 0);
    token->IsNull = isNull;
    if (!isNull) {
        token->SetBooleanType();
        token->Value.Put<std::uint16_t>(isTrue);
    }
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseColumn(TKarteiParseOptions options) {
    TKarteiExprTokenPtr token = NewToken(etFIELD, eoNOTDEFINED);
    token->FieldName = TrimText(TokenAsString());
    NextToken();
    if (!CheckToken('.')) return token;

    if (!(options & pmAllowTableQualifier)) InvalidExpressionError();
    NextToken();
    const bool allFields = CheckToken('*');
    if (!allFields && !TokenIsSymbol()) ExpectedExpressionError("identifier");
    if (allFields && !(options & pmAllowAllFields)) InvalidExpressionError();
    // The first name was stored as the column's, but the dot makes it the table's. It has to move
    // to SourceAlias before FieldName is overwritten.
    token->SourceAlias = ExtractFileBaseName(token->FieldName, TableExtension);
    token->FieldName = TrimText(TokenAsString());
    token->TokenLiteral = SaveTokenLiteralString();
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseAllFields(TKarteiParseOptions options) {
    if (!(options & pmAllowAllFields)) InvalidExpressionError();
    TKarteiExprTokenPtr token = NewToken(etFIELD, eoNOTDEFINED);
    token->FieldName = "*";
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseParameter(TKarteiParseOptions options) {
    if (!(options & pmAllowParameters)) InvalidExpressionError();
    TKarteiExprTokenPtr token = NewConstant(dtUnknown, subNone, 0);
    token->IsParameter = true;
    token->IsNull = true;
    // The list gets plain pointers in the order of the text. The tree owns the nodes, so the
    // pointers are valid only while these exist.
    if (ConstantParameters) ConstantParameters->push_back(token.get());
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseString() {
    TKarteiExprTokenPtr token = NewConstant(dtString, subNone, 0);
    token->SetText(TokenAsString());
    // An empty text counts as null.
    token->IsNull = token->Value.Text().empty();
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseCharacterCode() {
    std::int64_t code = 0;
    // The first character of the token isn't part of the number. Code 65 gives "A", while 256
    // doesn't fit into one character and is an error.
    if (!TryTextToInt(TokenLiteralString().substr(1), code) || code > 255) {
        ExpectedExpressionError("character constant");
    }
    const char character = static_cast<char>(code);
    TKarteiExprTokenPtr token = NewConstant(dtString, subNone, 0);
    token->SetText({&character, 1});
    NextToken();
    return token;
}

TKarteiExprTokenPtr TKarteiExprParser::ParseNumber() {
    std::int64_t number = 0;
    TKarteiExprTokenPtr token;
    // An integer that can't be read into 64 bits is treated as a floating-point number.
    if (!CheckToken(tcInteger) || !TryTextToInt(TokenLiteralString(), number)) {
        token = NewConstant(dtFloat, subNone, sizeof(double));
        try {
            token->Value.Put<double>(AnsiStrToFloat(TokenLiteralString()));
        } catch (const EConvertError&) {
            ExpectedExpressionError("numeric expression");
        }
    } else if (number > INT32_MAX) {
        // 2147483647 still is a 32-bit integer, 2147483648 isn't. The sign is parsed separately by
        // ParseExpression7, so -2147483648 becomes eoMINUS above a large integer, and no lower
        // limit has to be checked here.
        token = NewConstant(dtLargeInt, subNone, sizeof number);
        token->Value.Put<std::int64_t>(number);
    } else {
        token = NewConstant(dtInteger, subNone, sizeof(std::int32_t));
        token->Value.Put<std::int32_t>(static_cast<std::int32_t>(number));
    }
    NextToken();
    return token;
}

} // namespace kartei
