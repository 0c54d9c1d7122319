// Verifies operators, columns and types. Functions are in ExprFunctionVerifier.cpp.
#include "engine/expression/ExprVerifier.h"

#include "engine/expression/ExprTree.h"
#include "engine/expression/ValueConversions.h"
#include "engine/support/FieldValues.h"

#include <algorithm>
#include <utility>

namespace kartei {

namespace {

const char* const NotInferred = "Cannot infer parameter type";
const char* const BadLength = "Length argument must be greater than 0 and less than or equal to ";
const char* const BadScale =
    "Scale argument must be an integer less than or equal to 4 but greater than or equal to 0";
// BadScale spells out the same limit, so both have to change together.
constexpr int MaxScale = 4;

const TKarteiTypeRule dateTimes{{dtDate, dtTime, dtTimestamp}, {subNone}};

// Finds values that can stand where a condition is expected but aren't conditions in form, such as
// the column ACTIVE in "ACTIVE AND X > 1". Comparisons and predicates don't qualify, so they
// aren't wrapped a second time.
bool NeedsTrueComparison(const TKarteiExprToken& token) {
    static const TKarteiDataTypeSet types{dtBoolean, dtSmallInt, dtInteger, dtWord, dtLargeInt};
    static const TKarteiCodeSet<TKarteiExprOperator> functions{
        eoCAST, eoTEXTSEARCH, eoCUSTOMFUNC, eoIF, eoIFNULL, eoCOALESCE, eoNULLIF};
    return types.Contains(token.DataType) &&
           (token.TokenType == etFIELD || token.TokenType == etCONST ||
            (token.TokenType == etFUNC && functions.Contains(token.TokenOperator)));
}

// The root has no parent and counts as a condition too. Callers should therefore ask for
// transformBooleans only if the whole expression is a condition; otherwise a lone integer column N
// would become N = TRUE.
bool ExpectsCondition(const TKarteiExprToken* upper) {
    return !upper || upper->TokenOperator == eoNOT || upper->TokenOperator == eoAND ||
           upper->TokenOperator == eoOR;
}

} // namespace

// The tree must not be null. It's passed by reference because its root may be replaced by a
// comparison.
void TKarteiExprVerifier::VerifyExpression(TKarteiExprTokenPtr& tree, bool transformBooleans,
                                           bool allowUnknownTypes, bool setupParameters) {
    Verify(tree, nullptr, {transformBooleans, allowUnknownTypes, setupParameters});
}

// Works from the bottom up: the functions for the node types verify the operands first and then
// derive the node's own type from them. `token` is the slot in the parent that owns the node, so
// that the node can be replaced. Constants, tuples and etCOMPARE nodes only get their
// UpperExpToken, and the operands of etCOMPARE aren't visited.
void TKarteiExprVerifier::Verify(TKarteiExprTokenPtr& token, TKarteiExprToken* upper,
                                 const TOptions& options) {
    // Has to be set first, since WrapInTrueComparison passes this parent on to the new node.
    token->UpperExpToken = upper;
    switch (token->TokenType) {
    case etUNARY:
        VerifyUnary(*token, options);
        break;
    case etBINARY:
        VerifyBinary(*token, options);
        break;
    case etEXTBINARY:
        VerifyPredicate(*token, options);
        break;
    case etFIELD:
        VerifyColumn(*token);
        break;
    case etFUNC:
        VerifyFunction(*token, options);
        break;
    default:
        break;
    }
    // Comes after the switch because the decision needs the DataType, which for columns and
    // functions may be known only then.
    if (options.TransformBooleans && ExpectsCondition(upper) && NeedsTrueComparison(*token)) {
        WrapInTrueComparison(token);
    }
}

void TKarteiExprVerifier::VerifyEachArgument(TKarteiExprToken& token, const TOptions& options) {
    for (auto& argument : token.ArgumentExpTokens) Verify(argument, &token, options);
}

void TKarteiExprVerifier::VerifyUnary(TKarteiExprToken& token, const TOptions& options) {
    Verify(token.LeftExpToken, &token, options);
    // Taken after Verify, which may have put a comparison into the slot. An earlier reference
    // would then mean the column instead of the comparison.
    const TKarteiExprToken& operand = *token.LeftExpToken;
    if (token.TokenOperator == eoNOT) {
        // NOT accepts what AND accepts: a plain boolean. An integer column passes only if
        // TransformBooleans has already made a comparison of it.
        CheckTypes(operand, *LeftOperandRule(eoAND), options.AllowUnknownTypes);
        token.SetBooleanType();
    } else {
        CheckFamily(operand, tfNumeric, options.AllowUnknownTypes);
        // A sign keeps the type of its operand, so a negated integer remains an integer.
        token.CopyTypeFrom(operand);
    }
}

void TKarteiExprVerifier::VerifyBinary(TKarteiExprToken& token, const TOptions& options) {
    Verify(token.LeftExpToken, &token, options);
    Verify(token.RightExpToken, &token, options);
    TKarteiExprToken& left = *token.LeftExpToken;
    TKarteiExprToken& right = *token.RightExpToken;
    // Must come before the result type is set, since it can change the type of an operand: a
    // string literal next to a date becomes a date, and a parameter takes the type of the other
    // side.
    CheckAndConvertOperands(token.TokenOperator, left, right, options);
    SetBinaryResultType(token, left, right);
}

void TKarteiExprVerifier::SetBinaryResultType(TKarteiExprToken& token, const TKarteiExprToken& left,
                                              const TKarteiExprToken& right) const {
    // The tables of result types have rows for eoADD but none for eoCONCAT.
    const TKarteiExprOperator op = token.TokenOperator == eoCONCAT ? eoADD : token.TokenOperator;
    const TKarteiDataType type = BinaryResultType(op, left.DataType, right.DataType);
    // The node keeps this size if the types can't be combined, which happens when unknown types
    // are allowed.
    int size = token.DataSize();
    if (op == eoADD && IsStringOrBlob(left) && IsStringOrBlob(right)) {
        // Sizes of strings include a terminator, and the result needs only one. For 'abc' (4) and
        // 'de' (3) this gives 4 + 3 - 1 = 6, five characters and the terminator. The lower limit
        // of 1 applies when both sizes are 0.
        size = std::max(left.DataSize() + right.DataSize() - 1, 1);
    } else if (type != dtUnknown) {
        size = MaxDataSize(type, subNone);
    }
    token.SetType(type, BinaryResultSubType(op, left, right), size);
    // The result keeps the larger number of decimals: 2 and 4 give 4.
    if (type == dtBcd) token.DataDecimals = std::max(left.DataDecimals, right.DataDecimals);
}

void TKarteiExprVerifier::VerifyPredicate(TKarteiExprToken& token, const TOptions& options) {
    auto& arguments = token.ArgumentExpTokens;
    if (token.TokenOperator == eoLIKE || token.TokenOperator == eoNOTLIKE) {
        VerifyEachArgument(token, options);
        // Only the tested value and the pattern take part in this. Further arguments must have a
        // text type of their own.
        if (options.SetupParameters) CheckBinaryParamTypes(*arguments[0], *arguments[1]);
        for (const auto& argument : arguments) {
            CheckFamily(*argument, tfString, options.AllowUnknownTypes);
        }
    } else {
        // IN, BETWEEN and the others compare argument 0 with each later argument as = would. A
        // string literal in the list therefore becomes a date if the tested value is one, and a
        // parameter takes the type of that value.
        Verify(arguments[0], &token, options);
        for (std::size_t i = 1; i < arguments.size(); ++i) {
            Verify(arguments[i], &token, options);
            CheckAndConvertOperands(eoEQ, *arguments[0], *arguments[i], options);
        }
    }
    token.SetBooleanType();
}

void TKarteiExprVerifier::VerifyColumn(TKarteiExprToken& token) const {
    // "*" stands for no single column, so there is nothing to look up. Without a handler, columns
    // are accepted as they are.
    if (token.FieldName == "*" || !OnVerifyField) return;
    if (!OnVerifyField(token)) ExpectedTokenTypesError(token, {etFIELD});
}

// Changes a column to "column = TRUE". Keeps the column's node, since others may refer to it.
void TKarteiExprVerifier::WrapInTrueComparison(TKarteiExprTokenPtr& token) const {
    auto comparison = std::make_unique<TKarteiExprToken>();
    comparison->TokenLiteral = "=";
    comparison->TokenType = etBINARY;
    comparison->TokenOperator = eoEQ;
    // Both new nodes take the position of the column, so that errors point to a place in the
    // source text.
    comparison->Line = token->Line;
    comparison->Column = token->Column;
    comparison->SourceObject = token->SourceObject;
    // Must be read before the column gets the comparison as its parent below.
    comparison->UpperExpToken = token->UpperExpToken;
    comparison->SetBooleanType();

    auto constant = std::make_unique<TKarteiExprToken>();
    constant->TokenLiteral = "TRUE";
    constant->TokenType = etCONST;
    constant->Line = token->Line;
    constant->Column = token->Column;
    constant->UpperExpToken = comparison.get();
    constant->SetBooleanType();
    // A boolean value is stored as a 16-bit number, 1 for TRUE.
    constant->Value.Put<std::uint16_t>(1);

    token->UpperExpToken = comparison.get();
    // Empties the parent's slot, which the last line fills with the comparison. The node itself
    // isn't copied, so pointers to it stay valid. The new comparison isn't verified again, so its
    // types are set here by hand.
    comparison->LeftExpToken = std::move(token);
    comparison->RightExpToken = std::move(constant);
    token = std::move(comparison);
}

// The order of the steps matters: the rules must see the types that operands have after literals
// are converted and parameters have taken over a type.
void TKarteiExprVerifier::CheckAndConvertOperands(TKarteiExprOperator op, TKarteiExprToken& left,
                                                  TKarteiExprToken& right,
                                                  const TOptions& options) const {
    // Either side may hold the literal, so both directions are tried. At most one has an effect,
    // because one side must be a date or time and the other a string.
    VerifyDateTimeLiteral(left, right);
    VerifyDateTimeLiteral(right, left);
    if (options.SetupParameters) CheckBinaryParamTypes(left, right);

    const TKarteiTypeRule* rule = LeftOperandRule(op);
    // An operator without a rule for its left operand leaves the right one unchecked as well.
    if (!rule) return;
    CheckTypes(left, *rule, options.AllowUnknownTypes);
    // Gets here only if unknown types are allowed. The rule for the right operand depends on the
    // left type, so there is nothing to check it against.
    if (left.DataType == dtUnknown) return;
    rule = RightOperandRule(op, left, right);
    if (rule) CheckTypes(right, *rule, options.AllowUnknownTypes);
}

// A parameter takes its type from the other operand. With a parameter on both sides, as in :A =
// :B, neither has a type to offer, which is an error.
void TKarteiExprVerifier::CheckBinaryParamTypes(TKarteiExprToken& left,
                                                TKarteiExprToken& right) const {
    if (left.IsParameter && right.IsParameter) GeneralError(left, NotInferred);
    if (left.IsParameter) left.CopyAttributes(right);
    if (right.IsParameter) right.CopyAttributes(left);
}

void TKarteiExprVerifier::CheckTypes(const TKarteiExprToken& token, const TKarteiTypeRule& valid,
                                     bool allowUnknownTypes) const {
    if (allowUnknownTypes && token.DataType == dtUnknown) return;
    // Both parts must fit. A dtFloat with subMoney fails a rule that allows dtFloat but only
    // subNone.
    if (valid.DataTypes.Contains(token.DataType) && valid.SubTypes.Contains(token.SubType)) return;
    ExpectedTypesError(token, valid);
}

void TKarteiExprVerifier::CheckFamily(const TKarteiExprToken& token, TKarteiTypeFamily family,
                                      bool allowUnknownTypes) const {
    CheckTypes(token, FamilyOperandRule(family, token), allowUnknownTypes);
}

void TKarteiExprVerifier::CheckArgumentTypes(TKarteiExprToken& reference,
                                             const TKarteiExprToken& argument,
                                             bool allowUnknownTypes, bool setupParameters) const {
    // Only the reference can take over a type here; a parameter in `argument` must have got its
    // type before.
    if (setupParameters && reference.IsParameter) reference.CopyAttributes(argument);
    // The rule for = serves as the widest one: it allows all sub-types and leaves out only types
    // that can't be compared at all.
    CheckTypes(reference, *LeftOperandRule(eoEQ), allowUnknownTypes);
    const TKarteiTypeRule* rule = SameTypeArgumentRule(reference, argument);
    if (rule) CheckTypes(argument, *rule, allowUnknownTypes);
}

void TKarteiExprVerifier::CheckTokenTypes(const TKarteiExprToken& token,
                                          const TKarteiExprTokenTypeSet& valid) const {
    if (!valid.Contains(token.TokenType)) ExpectedTokenTypesError(token, valid);
}

// Turns a string constant into a date, time or timestamp if the other operand has such a type. In
// all other cases the operands stay unchanged.
void TKarteiExprVerifier::VerifyDateTimeLiteral(const TKarteiExprToken& left,
                                                TKarteiExprToken& right) const {
    if (!dateTimes.DataTypes.Contains(left.DataType) || right.TokenType != etCONST ||
        right.DataType != dtString) {
        return;
    }
    // A parameter without a value has no text to convert, so it only takes over the type. One with
    // a value is treated like a literal.
    if (right.IsParameter && right.IsNull) return right.CopyAttributes(left);
    // The conversion replaces the text in the constant's own buffer. The type has to change with
    // it, or the binary value would later be read as text.
    if (!SQLTextToDateTimeValue(right.Value.Data(), left.DataType)) {
        ExpectedTypesError(right, dateTimes);
    }
    right.SetType(left.DataType, subNone, MaxDataSize(left.DataType, subNone));
}

// Sets the size and decimals of a node whose DataType is already known. Argument 0 is the value, 1
// the length and 2 the scale; each may be missing.
void TKarteiExprVerifier::VerifyDataTypeToken(TKarteiExprToken& token) const {
    const TKarteiExprToken* value = token.GetArgumentExpToken(0);
    const TKarteiExprToken* length = token.GetArgumentExpToken(1);
    const int valueSize = value ? value->DataSize() : 10;
    int size = MaxDataSize(token.DataType, token.SubType);
    switch (token.DataType) {
    case dtString:
        // A GUID has a fixed size, so a length argument is ignored.
        if (token.SubType == subGUID) break;
        // The extra byte is for the terminator: a length of 20 gives a size of 21. Without a
        // length, the size of the value is used, which includes it already.
        size = length ? VerifyLengthArgument(*length, token.SubType == subWideChar ? 2 : 1) + 1
                      : valueSize;
        break;
    case dtBytes:
    case dtVarBytes:
        size = length ? VerifyLengthArgument(*length, 1) : valueSize;
        // A given length has been checked by now. This test is for the size taken from the value,
        // which can be 0 or too large.
        if (size < 1 || size > MaxStringLength) {
            GeneralError(token, BadLength + std::to_string(MaxStringLength));
        }
        break;
    case dtBlob:
        size = value ? valueSize : token.DataSize();
        break;
    default:
        break;
    }
    const TKarteiExprToken* scale =
        token.DataType == dtBcd ? token.GetArgumentExpToken(2) : nullptr;
    // A scale that isn't a constant in range becomes -1 and fails the next test. A missing scale
    // gives 0 and passes, so `scale` is dereferenced only if it exists.
    const int decimals = scale ? CheckIntegerAndFindConstant(*scale).value_or(-1) : 0;
    if (decimals < 0 || decimals > MaxScale) GeneralError(*scale, BadScale);
    token.SetDataSize(size);
    token.DataDecimals = static_cast<std::uint8_t>(decimals);
}

int TKarteiExprVerifier::VerifyLengthArgument(const TKarteiExprToken& token, int bytesEach) const {
    // The -1 for anything but a suitable constant is refused like a length of 0. For wide strings,
    // with two bytes each, the limit is half of MaxStringLength.
    const int length = CheckIntegerAndFindConstant(token).value_or(-1);
    if (length < 1 || length > MaxStringLength / bytesEach) {
        GeneralError(token, BadLength + std::to_string(MaxStringLength));
    }
    return length;
}

// Raises an error if the type isn't a whole number. The result is empty for a column or other
// non-constant, and for a constant below 0 or above INT32_MAX, so that the cast to int can't
// overflow.
std::optional<int>
TKarteiExprVerifier::CheckIntegerAndFindConstant(const TKarteiExprToken& token) const {
    CheckFamily(token, tfInteger, false);
    const double number = GetFloatFromBuffer(token.DataType, token.Value.Data());
    if (token.TokenType == etCONST && number >= 0 && number <= INT32_MAX) {
        return static_cast<int>(number);
    }
    return {};
}

void TKarteiExprVerifier::ExpectedTypesError(const TKarteiExprToken& token,
                                             const TKarteiTypeRule& valid) const {
    ExpectedExpressionError(token, TypeRuleText(valid) + " expression");
}

void TKarteiExprVerifier::ExpectedTokenTypesError(const TKarteiExprToken& token,
                                                  const TKarteiExprTokenTypeSet& valid) const {
    // etNULL and etTUPLE have no name here and would be missing from the message.
    static const std::pair<TKarteiExprTokenType, const char*> names[] = {
        {etUNARY, "unary operator"},     {etBINARY, "binary operator"},
        {etCOMPARE, "compare operator"}, {etEXTBINARY, "extended binary operator"},
        {etFIELD, "column name"},        {etCONST, "constant value"},
        {etFUNC, "function name"},
    };
    std::vector<const char*> expected;
    for (const auto& [type, name] : names) {
        if (valid.Contains(type)) expected.push_back(name);
    }
    ExpectedExpressionError(token, JoinChoices(expected));
}

// Points to the start of the token itself and quotes its literal, unlike GeneralError, which looks
// for the last operand.
void TKarteiExprVerifier::ExpectedExpressionError(const TKarteiExprToken& token,
                                                  std::string_view expected) const {
    RaiseExprError("Expected " + std::string(expected) + " but instead found " + token.TokenLiteral,
                   token.Line, token.Column);
}

void TKarteiExprVerifier::GeneralError(const TKarteiExprToken& token,
                                       const std::string& message) const {
    // For a comparison, this is the operand furthest to the right in the source. For a function or
    // a single value, it's the token itself.
    const TKarteiExprToken& last = FindLastPositionedToken(token);
    GeneralError(last.Line, last.Column, message);
}

void TKarteiExprVerifier::GeneralError(int line, int column, const std::string& message) const {
    RaiseExprError(message, line, column);
}

} // namespace kartei
