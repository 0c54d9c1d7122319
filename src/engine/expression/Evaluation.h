// Evaluates a verified expression for one record.
//
// Each node stores its result in Value, DataSize and IsNull; the root has that of the expression. A
// Boolean is 16 bits, 0 or 1. Comparisons and arithmetic allocate no memory.
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <functional>

namespace kartei {

// Called for each column of an expression. Stores the column's value in fieldToken: Value, IsNull
// and, for a text or BLOB, the size. recordData comes from the caller of EvaluateExprTokens().
using TKarteiEvaluateFieldEvent =
    std::function<void(const std::uint8_t* recordData, TKarteiExprToken& fieldToken)>;

// Texts are compared by the locale; 0 means byte order. Without onField, a column in the expression
// throws KARTEI_SQLPARSE.
void EvaluateExprTokens(TKarteiExprToken& token, const std::uint8_t* recordData, int localeID,
                        const TKarteiEvaluateFieldEvent& onField);

// Evaluate a single operator. The operands must have their values; `result` must be another token.
void EvaluateUnaryOperator(TKarteiExprOperator op, const TKarteiExprToken& operand,
                           TKarteiExprToken& result);
void EvaluateBinaryOperator(TKarteiExprOperator op, const TKarteiExprToken& left,
                            const TKarteiExprToken& right, TKarteiExprToken& result, int localeID);
// Compares texts for eoEQ or eoNE. Compares only the first partialLength characters; 0 means all.
void EvaluateStringComparison(TKarteiExprOperator op, const TKarteiExprToken& left,
                              const TKarteiExprToken& right, TKarteiExprToken& result, int localeID,
                              bool caseInsensitive, int partialLength);

} // namespace kartei
