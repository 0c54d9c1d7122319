// Walks through the tree of an expression and evaluates it for a record. Operators.cpp has the
// calculation of each operator.
#include "engine/expression/Evaluation.h"

#include "engine/expression/ExprEvaluator.h"
#include "engine/expression/FunctionKernels.h"
#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

// Builds the error from the token's own line and column. As it never returns, a caller can use
// what it tested for right after the check.
[[noreturn]] void RaiseMisplaced(const TKarteiExprToken& token, const std::string& what) {
    RaiseError(KARTEI_SQLPARSE, {.Message = "Internal error: " + what + " specified illegally",
                                 .Line = token.Line,
                                 .Column = token.Column});
}

} // namespace

// Reads Value at the width its type was stored with; a 16-bit Boolean read as 32 bits would take
// in bytes that belong to no result. Every type but the two wider whole numbers goes through the
// 16-bit branch. Only Value is looked at, not IsNull.
bool IsTrue(const TKarteiExprToken& token) {
    switch (token.DataType) {
    case dtInteger:
        return token.Value.Get<std::int32_t>() != 0;
    case dtLargeInt:
        return token.Value.Get<std::int64_t>() != 0;
    default:
        return token.Value.Get<std::uint16_t>() != 0;
    }
}

void EvaluateExprTokens(TKarteiExprToken& token, const std::uint8_t* recordData, int localeID,
                        const TKarteiEvaluateFieldEvent& onField) {
    // The evaluator keeps a reference to onField, which is fine here because the temporary is gone
    // at the end of this statement.
    TKarteiExprEvaluator(recordData, localeID, onField).Evaluate(token);
}

void TKarteiExprEvaluator::Evaluate(TKarteiExprToken& token) const {
    switch (token.TokenType) {
    case etNULL:
    case etCONST:
    case etTUPLE:
        return; // the value is set already
    default:
        break;
    }
    // Clears the flag that the previous record may have left, as the same nodes are used again for
    // the next one. This has to come after the switch above: a NULL constant would otherwise lose
    // its flag at the first evaluation.
    token.IsNull = false;
    switch (token.TokenType) {
    case etFIELD:
        return EvaluateField(token);
    case etUNARY:
        // The operator functions expect operands that have their values, so the child comes first.
        Evaluate(*token.LeftExpToken);
        return EvaluateUnaryOperator(token.TokenOperator, *token.LeftExpToken, token);
    case etBINARY:
        return EvaluateBinary(token);
    case etCOMPARE:
        return EvaluateCompare(token);
    case etEXTBINARY:
        return EvaluatePredicate(token);
    default:
        return EvaluateFunction(token);
    }
}

void TKarteiExprEvaluator::EvaluateField(TKarteiExprToken& token) const {
    // Calling an empty std::function would throw std::bad_function_call, which has no position in
    // the expression.
    if (!FOnField) RaiseMisplaced(token, "Column \"" + token.FieldName + "\"");
    FOnField(FRecordData, token);
}

void TKarteiExprEvaluator::EvaluateBinary(TKarteiExprToken& token) const {
    TKarteiExprToken& left = *token.LeftExpToken;
    TKarteiExprToken& right = *token.RightExpToken;
    const TKarteiExprOperator op = token.TokenOperator;
    Evaluate(left);
    // The left side alone can settle AND and OR. For a false left side of AND, op == eoOR is false
    // and 0 is stored; for a true left side of OR it is true and 1 is stored. The right side is
    // then not evaluated, so its node may still hold the value of an earlier record.
    if ((op == eoAND && !IsTrue(left)) || (op == eoOR && IsTrue(left))) {
        return token.Value.Put<std::uint16_t>(op == eoOR);
    }
    Evaluate(right);
    EvaluateBinaryOperator(op, left, right, token, FLocaleID);
}

void TKarteiExprEvaluator::EvaluateCompare(TKarteiExprToken& token) const {
    TKarteiExprToken& left = *token.LeftExpToken;
    TKarteiExprToken& right = *token.RightExpToken;
    Evaluate(left);
    Evaluate(right);
    // The left operand alone picks the kind of comparison, so both sides must have been brought to
    // matching types before evaluation. CaseInsensitive and PartialLength have an effect only on
    // this path.
    if (IsStringOrBlob(left)) {
        EvaluateStringComparison(token.TokenOperator, left, right, token, FLocaleID,
                                 token.CaseInsensitive, token.PartialLength);
    } else {
        EvaluateBinaryOperator(token.TokenOperator, left, right, token, FLocaleID);
    }
}

// The helpers return a plain bool, and the NOT forms just negate it. For a NULL value EvaluateLike
// gives false, so LIKE stores 0 and NOT LIKE stores 1. Storing comes last because some helpers use
// the token's own Value for interim results.
void TKarteiExprEvaluator::EvaluatePredicate(TKarteiExprToken& token) const {
    const auto put = [&](bool value) { token.Value.Put<std::uint16_t>(value); };
    switch (token.TokenOperator) {
    case eoLIKE:
        return put(EvaluateLike(token));
    case eoNOTLIKE:
        return put(!EvaluateLike(token));
    case eoIN:
        return put(EvaluateIn(token));
    case eoNOTIN:
        return put(!EvaluateIn(token));
    case eoBETWEEN:
        return put(EvaluateBetween(token));
    case eoNOTBETWEEN:
        return put(!EvaluateBetween(token));
    case eoSUBIN:
        return put(EvaluateInWithSubSelect(token));
    case eoNOTSUBIN:
        return put(!EvaluateInWithSubSelect(token));
    default:
        return;
    }
}

// The escape character must be a constant.
bool TKarteiExprEvaluator::EvaluateLike(TKarteiExprToken& token) const {
    const TKarteiExprToken& value = EvaluateArgument(token, 0);
    const TKarteiExprToken& pattern = EvaluateArgument(token, 1);
    // This argument may be absent, and then '\0' is passed on. It is read without being evaluated,
    // since a constant has its value from the start.
    const TKarteiExprToken* escape = token.GetArgumentExpToken(2);
    return !value.IsNull && !pattern.IsNull &&
           MatchLikePattern(FLocaleID, value.Value.Text(), pattern.Value.Text(),
                            escape ? escape->Value.Data()[0] : '\0');
}

// Compares the value with one list entry after another and stops at the first match. For 5 IN (3,
// 5, 7) the entry 3 gives 0, 5 gives 1, and 7 is never evaluated. An empty list gives false.
bool TKarteiExprEvaluator::EvaluateIn(TKarteiExprToken& token) const {
    const TKarteiExprToken& value = EvaluateArgument(token, 0);
    for (std::size_t i = 1; i < token.ArgumentExpTokens.size(); ++i) {
        // The predicate's own token takes the result of each comparison, which saves a temporary
        // token. EvaluatePredicate overwrites it with the final answer.
        EvaluateBinaryOperator(eoEQ, value, EvaluateArgument(token, i), token, FLocaleID);
        if (IsTrue(token)) return true;
    }
    return false;
}

// Both bounds are part of the range. All three arguments are evaluated first, but the upper bound
// is compared only if the lower one holds: 5 BETWEEN 7 AND 9 ends after 5 >= 7 fails.
bool TKarteiExprEvaluator::EvaluateBetween(TKarteiExprToken& token) const {
    EvaluateArguments(token);
    const TKarteiExprToken& value = *token.ArgumentExpTokens[0];
    EvaluateBinaryOperator(eoGE, value, *token.ArgumentExpTokens[1], token, FLocaleID);
    if (!IsTrue(token)) return false;
    EvaluateBinaryOperator(eoLE, value, *token.ArgumentExpTokens[2], token, FLocaleID);
    return IsTrue(token);
}

// Argument 1 only carries the source of the sub-select and is not evaluated. Argument 0 must have
// its value before BuildSubSelectFilter gets the token.
bool TKarteiExprEvaluator::EvaluateInWithSubSelect(TKarteiExprToken& token) const {
    TKarteiSubSelectSource* subSelect = token.ArgumentExpTokens[1]->SourceObject;
    if (!subSelect) RaiseMisplaced(token, "Sub-select");
    EvaluateArgument(token, 0);
    return subSelect->BuildSubSelectFilter(token);
}

// Evaluates a single argument on demand, which lets EvaluateIn stop early. The index is not
// checked, so it must be below the number of arguments. The reference points into the tree.
TKarteiExprToken& TKarteiExprEvaluator::EvaluateArgument(TKarteiExprToken& token,
                                                         std::size_t index) const {
    TKarteiExprToken& argument = *token.ArgumentExpTokens[index];
    Evaluate(argument);
    return argument;
}

void TKarteiExprEvaluator::EvaluateArguments(TKarteiExprToken& token) const {
    for (const auto& argument : token.ArgumentExpTokens) Evaluate(*argument);
}

} // namespace kartei
