// Evaluates a verified expression for one record.
//
// Every node keeps its own result; the root's is the expression's: its Value, its DataSize and
// IsNull. A Boolean is 16 bits, 0 or 1. Comparisons and arithmetic allocate nothing.
#pragma once

#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <functional>

namespace kartei {

// Puts the column's value for the record into the token, with its IsNull, and its size where it is
// a text or a BLOB. The record is what the evaluation's caller passed; nobody else reads it.
using TKarteiEvaluateFieldEvent =
    std::function<void(const std::uint8_t* recordData, TKarteiExprToken& fieldToken)>;

// Texts compare by the locale; 0 is plain byte order. Without a field event a column in the
// expression raises KARTEI_SQLPARSE.
void EvaluateExprTokens(TKarteiExprToken& token, const std::uint8_t* recordData, int localeID,
                        const TKarteiEvaluateFieldEvent& onField);

// Single operators, over operands that have their values. The result is another token.
void EvaluateUnaryOperator(TKarteiExprOperator op, const TKarteiExprToken& operand,
                           TKarteiExprToken& result);
void EvaluateBinaryOperator(TKarteiExprOperator op, const TKarteiExprToken& left,
                            const TKarteiExprToken& right, TKarteiExprToken& result, int localeID);
// eoEQ and eoNE of texts. With a partial length only so many leading characters count.
void EvaluateStringComparison(TKarteiExprOperator op, const TKarteiExprToken& left,
                              const TKarteiExprToken& right, TKarteiExprToken& result, int localeID,
                              bool caseInsensitive, int partialLength);

} // namespace kartei
