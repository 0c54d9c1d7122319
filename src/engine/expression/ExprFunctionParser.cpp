// Parses function calls, CASE and the names of data types.
#include "engine/expression/ExprFunctions.h"
#include "engine/expression/ExprParser.h"
#include "engine/expression/ExprTree.h"
#include "engine/support/FieldValues.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace kartei {

namespace {

// Describes one type name and what may follow it in parentheses.
struct TTypeName {
    const char* Word;
    TKarteiDataType DataType;
    std::optional<TKarteiSubType> SubType; // empty: the token keeps its sub-type
    // A Length has to be given, while PrecisionAndScale may be left out as a whole.
    enum { None, Length, PrecisionAndScale } Arguments = None;
};

const TTypeName typeNames[] = {
    {"SMALLINT", dtSmallInt, {}},
    {"WORD", dtWord, {}},
    {"INTEGER", dtInteger, {}}, // or AutoInc, when IDENTITY follows
    {"INT", dtInteger, {}},
    {"LARGEINT", dtLargeInt, {}},
    {"AUTOINC", dtInteger, subAutoInc},
    {"DECIMAL", dtBcd, {}, TTypeName::PrecisionAndScale},
    {"NUMERIC", dtBcd, {}, TTypeName::PrecisionAndScale},
    {"FLOAT", dtFloat, {}, TTypeName::PrecisionAndScale},
    {"MONEY", dtFloat, subMoney},
    {"CHARACTER", dtString, subFixedChar, TTypeName::Length},
    {"CHAR", dtString, subFixedChar, TTypeName::Length},
    {"VARCHAR", dtString, subNone, TTypeName::Length},
    {"WIDECHAR", dtString, subWideChar, TTypeName::Length},
    {"GUID", dtString, subGUID},
    {"BYTES", dtBytes, {}, TTypeName::Length},
    {"BINARY", dtBytes, {}, TTypeName::Length},
    {"VARBYTES", dtVarBytes, {}, TTypeName::Length},
    {"VARBINARY", dtVarBytes, {}, TTypeName::Length},
    {"DATE", dtDate, {}},
    {"TIME", dtTime, {}},
    {"TIMESTAMP", dtTimestamp, {}},
    {"BOOLEAN", dtBoolean, {}},
    {"BOOL", dtBoolean, {}},
    {"BIT", dtBoolean, {}},
    {"BLOB", dtBlob, subNone},
    {"LONGVARBINARY", dtBlob, subNone},
    {"LONGVARCHAR", dtBlob, subMemo},
    {"MEMO", dtBlob, subMemo},
    {"GRAPHIC", dtBlob, subGraphic},
};

} // namespace

// Expects the function's name as the current token and leaves the parser behind the whole call.
// The row's Form decides how the rest is read: CASE has a syntax of its own, a form lists the
// arguments, and no form means that parentheses are optional.
TKarteiExprTokenPtr TKarteiExprParser::ParseFunction(const TKarteiExprFunction& function,
                                                     TKarteiParseOptions options) {
    if (IsAggregateOperator(function.Operator) && !(options & pmAllowAggregates)) {
        InvalidExpressionError();
    }
    TKarteiExprTokenPtr token = NewToken(etFUNC, function.Operator);
    // The verifier sets a text's length, which depends on the arguments.
    const bool isText = function.DataType == dtString && function.SubType != subGUID;
    // A GUID is the one text that gets its full size here, because its length does not depend on
    // arguments.
    token->SetType(function.DataType, function.SubType,
                   isText ? 0 : MaxDataSize(function.DataType, function.SubType));
    NextToken();

    // The permission must not pass down to the arguments. Only kind 'c' in ParseArgument turns it
    // on again, and COUNT is the only function whose form has that kind.
    options &= ~pmAllowAllFields;
    if (function.Operator == eoCASE) {
        ParseCase(*token, options);
    } else if (function.Form) {
        ParseArguments(*token, function.Form, options);
    } else {
        ParseOptionalParentheses(*token, options);
    }
    return token;
}

// Reads arguments as the form prescribes. Its items are separated by blanks: a small letter is an
// argument, "[" starts the optional part, "..." allows more arguments after commas, and anything
// else is a separator. A comma is accepted in place of any separator word, so "a FROM a [ FOR a"
// takes both (x FROM 2 FOR 3) and (x, 2, 3).
void TKarteiExprParser::ParseArguments(TKarteiExprToken& token, std::string_view form,
                                       TKarteiParseOptions options) {
    ErrorIfNotSkipToken('(');
    bool optional = false;
    while (!form.empty()) {
        const std::string item(ExtractToken(form, ' '));
        if (item == "[") {
            optional = true;
        } else if (item == "...") {
            while (SkipToken(',')) ParseArgument(token, 'e', options);
        } else if (item[0] >= 'a' && item[0] <= 'z') {
            ParseArgument(token, item[0], options);
        } else if (!SkipToken(',') && !SkipSymbol(item)) {
            // Only a separator can end the list early. For (x, 2) with "a FROM a [ FOR a", FOR is
            // not found, the loop ends and the closing parenthesis is read. Once a separator has
            // been read, its argument is required.
            if (optional) break;
            ExpectedExpressionError(item == "," ? item : item + " or ,");
        }
    }
    ErrorIfNotSkipToken(')');
}

void TKarteiExprParser::ParseArgument(TKarteiExprToken& token, char kind,
                                      TKarteiParseOptions options) {
    switch (kind) {
    case 'a':
        return AddArgument(token, ParseExpression5(options));
    case 'c':
        return AddArgument(token, ParseExpression5(options | pmAllowAllFields));
    case 'e':
        return AddArgument(token, ParseExpression1(options));
    case 'x':
        return AddArgument(token, ParseExpression1(options | pmAllowExtPredicates));
    case 'p':
        return AddArgument(token, ParseExpression8(options));
    // Reads nothing from the input. It supplies the blank as argument 0, so that LTRIM(x) gets the
    // same two arguments as TRIM(LEADING ' ' FROM x), with the text as argument 1.
    case 'b': {
        TKarteiExprTokenPtr blank = NewConstant(dtString, subNone, 0);
        blank->TokenLiteral = "' '";
        blank->SetText(" ");
        return AddArgument(token, std::move(blank));
    }
    case 'w':
        return ParseArgumentKeyword(token);
    default:
        // Kind 't'. The type goes into the function's own token instead of a new argument.
        ParseDataTypeExpression(token, options);
    }
}

// Replaces the operator that came from the function table by the one for the keyword. The position
// of the word is added to the first operator of the group: MONTH is at index 1 and gives
// eoEXTRACTYEAR + 1. The word lists must therefore have the same order as the enumerators.
void TKarteiExprParser::ParseArgumentKeyword(TKarteiExprToken& token) {
    TKarteiExprOperator first = eoNOTDEFINED;
    const auto words = ExprFirstArgumentKeywords(token.TokenOperator, first);
    const auto word = std::find_if(words.begin(), words.end(),
                                   [&](const char* text) { return CheckTokenSymbol(text); });
    if (word == words.end()) ExpectedExpressionError(JoinChoices(words));
    token.TokenOperator = static_cast<TKarteiExprOperator>(first + (word - words.begin()));
    NextToken();
}

// Accepts CURRENT_DATE as well as CURRENT_DATE(). RAND alone may have an argument, as RAND(10) or
// RAND(RANGE 10).
void TKarteiExprParser::ParseOptionalParentheses(TKarteiExprToken& token,
                                                 TKarteiParseOptions options) {
    if (!SkipToken('(')) return;
    if (token.TokenOperator == eoRAND && !CheckToken(')')) {
        SkipSymbol("RANGE");
        ParseArgument(token, 'a', options);
    }
    ErrorIfNotSkipToken(')');
}

// Gives the token two children: the tests and the results, in the same order. The results have one
// entry more, for ELSE. CASE WHEN a THEN 1 WHEN b THEN 2 END has two tests and the three results
// 1, 2 and NULL.
void TKarteiExprParser::ParseCase(TKarteiExprToken& token, TKarteiParseOptions options) {
    // In CASE x WHEN …, each test gets a copy of x. Parameters can't be copied, so x may not
    // contain any.
    TKarteiExprTokenPtr value;
    if (!CheckTokenSymbol("WHEN")) value = ParseExpression1(options & ~pmAllowParameters);

    // Checks the word without skipping it, since the loop below does that. This makes sure that
    // there is at least one test.
    ErrorIfNotSymbol("WHEN");
    TKarteiExprTokenPtr tests = NewToken(etFUNC, eoCASEOPTION);
    TKarteiExprTokenPtr results = NewToken(etFUNC, eoCASERESULT);
    results->TokenLiteral = "THEN";
    while (SkipSymbol("WHEN")) {
        AddArgument(*tests, ParseCaseTest(value.get(), options));
        ErrorIfNotSkipSymbol("THEN");
        AddArgument(*results, ParseExpression1(options));
    }
    if (SkipSymbol("ELSE")) {
        AddArgument(*results, ParseExpression1(options));
    } else {
        // A missing ELSE becomes a NULL constant, so the last result is the fallback in either
        // case.
        TKarteiExprTokenPtr null = NewConstant(dtUnknown, subNone, 0);
        null->TokenLiteral = "NULL";
        null->IsNull = true;
        AddArgument(*results, std::move(null));
    }
    ErrorIfNotSkipSymbol("END");
    AddArgument(token, std::move(tests));
    AddArgument(token, std::move(results));
}

// Without a value, the text after WHEN is a condition and is returned as it is. With one, CASE x
// WHEN 1 becomes the comparison x = 1. The comparison owns its operands, which is why it needs a
// copy of x.
TKarteiExprTokenPtr TKarteiExprParser::ParseCaseTest(const TKarteiExprToken* value,
                                                     TKarteiParseOptions options) {
    if (!value) return ParseExpression1(options);
    TKarteiExprTokenPtr token = NewToken(etBINARY, eoEQ);
    token->TokenLiteral = "=";
    token->SetBooleanType();
    token->LeftExpToken = CopyOperand(*value);
    token->RightExpToken = ParseExpression1(options);
    // The operands were attached directly to the new node, so the height is checked here for both
    // sides.
    CheckHeight(*token, *token->LeftExpToken);
    CheckHeight(*token, *token->RightExpToken);
    return token;
}

// The call must have exactly as many arguments as the definition has parameters. A function
// without parameters still needs its empty parentheses.
TKarteiExprTokenPtr
TKarteiExprParser::ParseCustomFunction(const TKarteiFunctionDefinition& definition,
                                       TKarteiParseOptions options) {
    TKarteiExprTokenPtr token = NewToken(etFUNC, eoCUSTOMFUNC);
    token->SetType(definition.ResultType, definition.ResultSubType,
                   MaxDataSize(definition.ResultType, definition.ResultSubType));
    NextToken();
    ErrorIfNotSkipToken('(');
    for (std::size_t i = 0; i < definition.Params.size(); ++i) {
        if (i > 0) ErrorIfNotSkipToken(',');
        AddArgument(*token, ParseExpression1(options & ~pmAllowAllFields));
    }
    ErrorIfNotSkipToken(')');
    return token;
}

// Stores the type in the token, the length or precision as argument 1 and the scale as argument 2.
// Index 0 is left to the value: CAST(x AS DECIMAL(10, 2)) has the arguments x, 10 and 2. Returns
// false only if ignoreMissing is set and no type name follows; nothing has been read or changed
// then.
bool TKarteiExprParser::ParseDataTypeExpression(TKarteiExprToken& token,
                                                TKarteiParseOptions options, bool ignoreMissing) {
    const auto* type = std::find_if(std::begin(typeNames), std::end(typeNames),
                                    [&](const auto& name) { return CheckTokenSymbol(name.Word); });
    if (type == std::end(typeNames)) {
        if (ignoreMissing) return false;
        ExpectedExpressionError("SQL data type");
    }
    token.DataType = type->DataType;
    if (type->SubType) token.SubType = *type->SubType;
    NextToken();

    options &= ~pmAllowAllFields;
    // INTEGER and INT have no sub-type in the table and may be followed by IDENTITY. AUTOINC has
    // the same data type but brings its sub-type along, so the word is not looked for.
    if (type->DataType == dtInteger && !type->SubType && SkipSymbol("IDENTITY")) {
        token.SubType = subAutoInc;
    }
    // VARCHAR without a length is an error, while DECIMAL may stand alone. Once its parenthesis is
    // open, though, DECIMAL needs both numbers.
    if (type->Arguments == TTypeName::Length) {
        ErrorIfNotSkipToken('(');
        token.SetArgumentExpToken(1, ParseExpression8(options));
        ErrorIfNotSkipToken(')');
    } else if (type->Arguments == TTypeName::PrecisionAndScale && SkipToken('(')) {
        token.SetArgumentExpToken(1, ParseExpression8(options));
        ErrorIfNotSkipToken(',');
        token.SetArgumentExpToken(2, ParseExpression8(options));
        ErrorIfNotSkipToken(')');
    }
    return true;
}

} // namespace kartei
