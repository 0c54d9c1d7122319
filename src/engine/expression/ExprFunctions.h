// The functions that every expression knows: their names and how their calls are written.
#pragma once

#include "engine/expression/ExprTypes.h"

#include <cstddef>
#include <span>
#include <string_view>

namespace kartei {

struct TKarteiExprFunction {
    const char* Word;
    TKarteiExprOperator Operator;
    // The call between its parentheses. Small letters are arguments: a sum (without comparisons),
    // e an expression, x an expression that may hold LIKE, IN and the like in any case, p a single
    // operand, c a sum or "*", b a blank that isn't written. w is the word of ExprPartWords, t a
    // data type. Capital letters stand between arguments, where a comma does as well. What follows
    // "[" may be missing; "..." is any number of further expressions. Without a form there may be
    // empty parentheses or none.
    const char* Form;
    TKarteiDataType DataType = dtUnknown; // of the result, where it is always the same
    TKarteiSubType SubType = subNone;
};

const TKarteiExprFunction* FindExprFunction(std::string_view word); // null when there is none

// The words after TRIM( and EXTRACT( in the order of their operators, from the first one's on.
// Empty for other operators; first becomes that operator.
std::span<const char* const> ExprPartWords(TKarteiExprOperator op, TKarteiExprOperator& first);

// "SUM" is eoSUM. eoNOTDEFINED for anything but the aggregates.
TKarteiExprOperator AggregateNameToOperator(std::string_view name);

// How many arguments evaluation needs, of predicates too.
std::size_t RequiredArgumentCount(TKarteiExprOperator op);

} // namespace kartei
