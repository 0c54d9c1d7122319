// Verifies functions, aggregates and CASE.
#include "engine/expression/ExprTree.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/FieldValues.h"

#include <algorithm>
#include <utility>

namespace kartei {

namespace {

using TOperators = TKarteiCodeSet<TKarteiExprOperator>;

// Has to be greater than any data type used as a Result, because VerifySimpleFunction tells the
// two apart by comparing with it. REPLACE has 102, so its result is like argument 2, the text that
// is searched.
constexpr int SameAs = 100; // SameAs + n: the result has the type and size of argument n

// Each letter of Arguments is the type of one argument: s text, i whole number, n number, m
// milliseconds, d date or time.
const struct {
    TOperators Operators;
    const char* Arguments;
    int Result; // a data type, or SameAs
} functionRules[] = {
    {{eoUPPER, eoLOWER}, "s", SameAs},
    {{eoSUBSTRING}, "sii", SameAs},
    {{eoREPLACE}, "sss", SameAs + 2},
    {{eoPOS, eoOCCURS}, "ss", dtInteger},
    {{eoTRIMLEADING, eoTRIMTRAILING, eoTRIMBOTH}, "ss", SameAs + 1},
    {{eoLENGTH}, "s", dtInteger},
    {{eoLEFT, eoRIGHT, eoREPEAT}, "si", SameAs},
    {{eoCONCAT}, "ss", SameAs},
    {{eoEXTRACTYEAR, eoEXTRACTMONTH, eoEXTRACTWEEK, eoEXTRACTDAY, eoEXTRACTDAYOFWEEK,
      eoEXTRACTDAYOFYEAR, eoEXTRACTHOUR, eoEXTRACTMINUTE, eoEXTRACTSECOND, eoEXTRACTMSECOND},
     "d",
     dtInteger},
    {{eoMSECSYEARS, eoMSECSDAYS, eoMSECSHOURS, eoMSECSMINS, eoMSECSSECS, eoMSECSMSECS},
     "m",
     dtInteger},
    {{eoABS}, "n", SameAs},
    {{eoROUND, eoTRUNCATE}, "ni", SameAs},
    {{eoACOS, eoASIN, eoATAN, eoCOS, eoCOT, eoDEGREES, eoEXP, eoLOG, eoLOG10, eoRADIANS, eoSIN,
      eoSQRT, eoTAN},
     "n",
     dtFloat},
    {{eoATAN2, eoPOWER}, "nn", dtFloat},
    {{eoCEILING, eoFLOOR}, "n", dtLargeInt},
    {{eoPI}, "", dtFloat},
    {{eoRAND}, "i", dtFloat},
    {{eoSIGN}, "n", dtInteger},
    {{eoTEXTSEARCH}, "ss", dtBoolean},
    {{eoTEXTOCCURS}, "ss", dtInteger},
    {{eoLASTAUTOINC, eoIDENTCURRENT}, "s", dtInteger},
};

// Gives for each letter the family that an argument must belong to, and the type and size that a
// parameter without a type receives.
const struct {
    char Kind;
    TKarteiTypeFamily Family;
    TKarteiDataType ParameterType;
    int ParameterSize;
} argumentKinds[] = {
    {'s', tfString, dtString, MaxStringLength},
    {'i', tfInteger, dtInteger, 4},
    {'n', tfNumeric, dtFloat, 8},
    {'m', tfNumeric, dtLargeInt, 8},
    {'d', tfDateTime, dtTimestamp, 8},
};

// A text function on a BLOB yields text, so its result is marked as a memo whatever the sub-type
// of the source is.
void CopyTypeWithBlobAsMemo(TKarteiExprToken& token, const TKarteiExprToken& source) {
    token.CopyTypeFrom(source);
    if (token.DataType == dtBlob) token.SubType = subMemo;
}

} // namespace

// Finds the type of a function's result and checks its arguments. In each branch that derives the
// result from arguments, these are verified first, because their types are not final before that.
void TKarteiExprVerifier::VerifyFunction(TKarteiExprToken& token, const TOptions& options) {
    if (IsAggregateOperator(token.TokenOperator)) return VerifyAggregate(token, options);
    auto& arguments = token.ArgumentExpTokens;
    switch (token.TokenOperator) {
    case eoCAST:
        return VerifyCast(token, options);
    case eoCUSTOMFUNC:
        return VerifyCustomFunction(token, options);
    case eoCASE:
        VerifyEachArgument(token, options);
        // Argument 1 is the node with the results. It got the common type of all THEN and ELSE
        // values when it was verified as eoCASERESULT just before.
        return token.CopyTypeFrom(*arguments[1]);
    case eoCASEOPTION:
        VerifyEachArgument(token, options);
        for (const auto& argument : arguments) {
            CheckFamily(*argument, tfBoolean, options.AllowUnknownTypes);
        }
        return;
    case eoCASERESULT:
        VerifyEachArgument(token, options);
        return SetTypeFromArguments(token, 0, "CASE..THEN", options);
    case eoIF:
        VerifyEachArgument(token, options);
        CheckFamily(*arguments[0], tfBoolean, options.AllowUnknownTypes);
        // Argument 0 is the condition and has no part in the result type, so the search starts at
        // 1.
        return SetTypeFromArguments(token, 1, "IF", options);
    case eoIFNULL:
        VerifyEachArgument(token, options);
        return SetTypeFromArguments(token, 1, "IFNULL", options);
    case eoCOALESCE:
        VerifyEachArgument(token, options);
        return SetTypeFromArguments(token, 0, "COALESCE", options);
    case eoNULLIF:
        // Must come before the arguments are verified, so that the added token is neither verified
        // nor taken as a value.
        arguments.resize(2); // removes the argument that an earlier verification added
        VerifyEachArgument(token, options);
        SetTypeFromArguments(token, 0, "NULLIF", options);
        // Added only after the result type is known; a Boolean among the arguments would otherwise
        // be matched against the two values.
        arguments.push_back(std::make_unique<TKarteiExprToken>());
        return arguments[2]->SetBooleanType();
    case eoMOD:
        VerifyEachArgument(token, options);
        // May convert the operands, so the result type is taken from them afterwards.
        CheckAndConvertOperands(eoMOD, *arguments[0], *arguments[1], options);
        return SetBinaryResultType(token, *arguments[0], *arguments[1]);
    default:
        return VerifySimpleFunction(token, options);
    }
}

// Handles the functions that a row of functionRules describes fully: checks the arguments by their
// letters, sets the result type, and then adds what a few operators need beyond that.
void TKarteiExprVerifier::VerifySimpleFunction(TKarteiExprToken& token, const TOptions& options) {
    const auto* rule =
        std::find_if(std::begin(functionRules), std::end(functionRules),
                     [&](const auto& row) { return row.Operators.Contains(token.TokenOperator); });
    if (rule == std::end(functionRules)) return; // keeps the type that the parser gave it
    VerifyEachArgument(token, options);
    auto& arguments = token.ArgumentExpTokens;
    // Stops at the end of the shorter list, which allows for optional arguments. ROUND(x) is
    // checked against "n" alone, and RAND without an argument checks nothing.
    for (std::size_t i = 0; i < arguments.size() && rule->Arguments[i]; ++i) {
        VerifyFunctionArgument(*arguments[i], rule->Arguments[i], options);
    }
    if (rule->Result < SameAs) {
        token.SetType(rule->Result, subNone, MaxDataSize(rule->Result, subNone));
    } else {
        CopyTypeWithBlobAsMemo(token, *arguments[static_cast<std::size_t>(rule->Result - SameAs)]);
    }

    switch (token.TokenOperator) {
    // Replaces the type just copied from argument 0, as the result depends on both texts.
    case eoCONCAT:
        return SetBinaryResultType(token, *arguments[0], *arguments[1]);
    case eoREPEAT:
        // With a constant count the size can be worked out now. DataSize includes one byte beyond
        // the text, which is taken off before multiplying and added once at the end: size 4
        // repeated 5 times gives 3 * 5 + 1 = 16. A negative count is treated as 0 and gives size
        // 1. The 64-bit length keeps the product from overflowing.
        if (arguments[1]->TokenType == etCONST) {
            const std::int64_t length = std::max(arguments[0]->DataSize() - 1, 0);
            const int count =
                GetIntegerFromBuffer(arguments[1]->DataType, arguments[1]->Value.Data());
            token.SetDataSize(length * std::max(count, 0) + 1);
        }
        return;
    case eoTEXTSEARCH:
    case eoTEXTOCCURS:
        // The search works on a column itself, so an expression that merely yields text is not
        // accepted.
        return CheckTokenTypes(*arguments[1], {etFIELD});
    case eoLASTAUTOINC:
    case eoIDENTCURRENT:
        // The name is needed now, before any record is evaluated, so it has to be a constant. The
        // test of DataSource keeps a repeated verification from adding the table again.
        CheckTokenTypes(*arguments[0], {etCONST});
        if (!token.DataSource && OnAddExtraTable) {
            token.DataSource = OnAddExtraTable(arguments[0]->Value.Text());
        }
        return;
    default:
        return;
    }
}

// The order matters: a parameter first gets a type and a text constant is converted to a date or
// time, so that the check at the end sees the final type. The letter must have a row in
// argumentKinds, because the search result is used without a test.
void TKarteiExprVerifier::VerifyFunctionArgument(TKarteiExprToken& argument, char kind,
                                                 const TOptions& options) const {
    const auto& row = *std::find_if(std::begin(argumentKinds), std::end(argumentKinds),
                                    [&](const auto& entry) { return entry.Kind == kind; });
    // A parameter that already has a type keeps it and is checked like any other argument.
    if (argument.IsParameter && argument.DataType == dtUnknown) {
        argument.SetType(row.ParameterType, subNone, row.ParameterSize);
    }
    if (kind == 'd' && argument.TokenType == etCONST && argument.DataType == dtString) {
        TryConvertToDateTime(argument);
    }
    CheckFamily(argument, row.Family, options.AllowUnknownTypes);
}

// Converts a text constant to a date, time or timestamp, the first that is possible.
void TKarteiExprVerifier::TryConvertToDateTime(TKarteiExprToken& token) const {
    // The conversion works in the token's own buffer, so the text is kept aside and put back after
    // each failed attempt. If no type fits, the token is still the original text and the caller's
    // family check decides.
    const std::string text(token.Value.Text());
    for (const auto type : {dtDate, dtTime, dtTimestamp}) {
        if (SQLTextToDateTimeValue(token.Value.Data(), type)) {
            return token.SetType(type, subNone, MaxDataSize(type, subNone));
        }
        token.SetText(text);
    }
}

// The first argument determines the result type, so an aggregate must have at least one.
void TKarteiExprVerifier::VerifyAggregate(TKarteiExprToken& token, const TOptions& options) {
    VerifyEachArgument(token, options);
    const TKarteiExprToken& value = *token.ArgumentExpTokens[0];
    const auto setResult = [&](int type) { token.SetType(type, subNone, MaxDataSize(type, 0)); };
    switch (token.TokenOperator) {
    case eoCOUNT:
        // Any type can be counted, so the argument's family is not checked.
        return setResult(dtInteger);
    case eoSTDDEV:
        CheckFamily(value, tfNumeric, options.AllowUnknownTypes);
        return setResult(dtFloat);
    case eoLIST:
        // Both the values and the optional separator must be texts.
        for (const auto& argument : token.ArgumentExpTokens) {
            CheckFamily(*argument, tfString, options.AllowUnknownTypes);
        }
        return token.SetType(dtBlob, subMemo, token.DataSize());
    case eoMIN:
    case eoMAX:
        CheckFamily(value, tfStringNumericDateTime, options.AllowUnknownTypes);
        if (value.DataType == dtUnknown) return setResult(dtFloat);
        token.CopyTypeFrom(value);
        // The smallest or largest value of an auto-increment column is an ordinary number.
        if (token.SubType == subAutoInc) token.SubType = subNone;
        return;
    default: // SUM, RUNSUM, AVG
        // AVG also accepts dates and times, which SUM and RUNSUM refuse.
        CheckFamily(value, token.TokenOperator == eoAVG ? tfNumericDateTime : tfNumeric,
                    options.AllowUnknownTypes);
        if (value.DataType == dtUnknown) return setResult(dtFloat);
        // Whole numbers move up to a wider type, since a total can exceed the range of the column:
        // 2,000,000,000 added twice no longer fits in 32 bits. Types not listed here stay as they
        // are.
        if (value.DataType == dtSmallInt || value.DataType == dtWord) return setResult(dtInteger);
        if (value.DataType == dtInteger) return setResult(dtLargeInt);
        return token.CopyTypeFrom(value);
    }
}

void TKarteiExprVerifier::VerifyCast(TKarteiExprToken& token, const TOptions& options) {
    // Only argument 0, the value to convert, needs a check. The others are the type's length and
    // decimals.
    Verify(token.ArgumentExpTokens[0], &token, options);
    const TKarteiExprToken& value = *token.ArgumentExpTokens[0];
    // The rule belongs to the target type and says which sources can be converted to it.
    // Parameters and NULL constants are exempt from it, and without a rule there is no check at
    // all.
    const TKarteiTypeRule* rule = CastSourceRule(token.DataType);
    if (rule && !value.IsParameter && !(value.TokenType == etCONST && value.IsNull)) {
        CheckTypes(value, *rule, options.AllowUnknownTypes);
    }
    VerifyDataTypeToken(token);
}

// Checks the arguments against the registered definition. If there is no host or it doesn't know
// the name, the token keeps the type that the parser gave it.
void TKarteiExprVerifier::VerifyCustomFunction(TKarteiExprToken& token, const TOptions& options) {
    const auto* definition =
        FunctionHost() ? FunctionHost()->GetFunctionDefinitionByName(token.TokenLiteral) : nullptr;
    if (!definition) return;
    auto& arguments = token.ArgumentExpTokens;
    // The shorter length is used because the definition is looked up anew here and is not certain
    // to match the one used in parsing.
    for (std::size_t i = 0; i < std::min(arguments.size(), definition->Params.size()); ++i) {
        Verify(arguments[i], &token, options);
        // A temporary token stands for the declared parameter, since CheckArgumentTypes compares
        // two tokens.
        TKarteiExprToken declared;
        declared.DataType = definition->Params[i].DataType;
        declared.SubType = definition->Params[i].SubType;
        CheckArgumentTypes(declared, *arguments[i], options.AllowUnknownTypes,
                           options.SetupParameters);
    }
}

// Gives the token a type that suits all arguments from `first` on. There must be at least one such
// argument, as the first is dereferenced. If all of them are NULL constants, there is nothing to
// derive a type from and an error is raised.
void TKarteiExprVerifier::SetTypeFromArguments(TKarteiExprToken& token, std::size_t first,
                                               const char* name, const TOptions& options) const {
    auto& arguments = token.ArgumentExpTokens;
    const auto begin = arguments.begin() + static_cast<std::ptrdiff_t>(first);
    if (std::all_of(begin, arguments.end(), [](const auto& argument) {
            return argument->TokenType == etCONST && argument->IsNull;
        })) {
        GeneralError(**begin, "At least one of the " + std::string(name) +
                                  " expression arguments must be a non-NULL value");
    }
    // Compares each argument with its neighbour. The literal check runs in both directions because
    // the text constant may stand before or after the date that it has to match.
    for (std::size_t i = first + 1; i < arguments.size(); ++i) {
        TKarteiExprToken& earlier = *arguments[i - 1];
        TKarteiExprToken& later = *arguments[i];
        VerifyDateTimeLiteral(earlier, later);
        VerifyDateTimeLiteral(later, earlier);
        CheckArgumentTypes(earlier, later, true, options.SetupParameters);
    }
    token.CopyTypeFrom(**begin);
    // Starts with the first type and changes to an argument that is larger or has more decimals.
    // For texts of sizes 5, 9 and 7 with equal decimals, the second replaces the first and the
    // third changes nothing, so the size is 9.
    for (auto argument = begin; argument != arguments.end(); ++argument) {
        if ((*argument)->DataSize() > token.DataSize() ||
            (*argument)->DataDecimals > token.DataDecimals) {
            token.CopyTypeFrom(**argument);
        }
    }
}

} // namespace kartei
