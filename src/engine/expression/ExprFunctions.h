// The names and the syntax of the functions in expressions.
#pragma once

#include "engine/expression/ExprTypes.h"

#include <cstddef>
#include <span>
#include <string_view>

namespace kartei {

struct TKarteiExprFunction {
    const char* Word;
    TKarteiExprOperator Operator;
    // The syntax of the call between its parentheses, such as "a FROM a [ FOR a" for SUBSTRING:
    // - a: an expression without comparisons, AND, OR and NOT
    // - c: the same or "*"
    // - p: a single operand
    // - x: any expression
    // - e: like x, but LIKE, IN and similar operators only if the parser's options allow them
    // - b: not written in the call; the parser adds " " as an argument
    // - w: one of the function's ExprFirstArgumentKeywords
    // - t: a data type
    // - a word in capital letters: separates two arguments; a comma is allowed as well
    // - "[": what follows is optional
    // - "...": any number of further expressions
    //
    // Null if the call needs no arguments. The parentheses may then be omitted.
    const char* Form;
    TKarteiDataType DataType = dtUnknown; // of the result, if it is always the same
    TKarteiSubType SubType = subNone;
};

const TKarteiExprFunction* FindExprFunction(std::string_view word); // null when there is none

// Returns the words that can follow TRIM( or EXTRACT(, or nothing for other functions.
// `firstOperator` gets the operator of the first word. The operators of the other words follow it
// in the enum.
std::span<const char* const> ExprFirstArgumentKeywords(TKarteiExprOperator op,
                                                       TKarteiExprOperator& firstOperator);

// Returns eoNOTDEFINED if the name isn't an aggregate.
TKarteiExprOperator AggregateNameToOperator(std::string_view name);

std::size_t RequiredArgumentCount(TKarteiExprOperator op);

} // namespace kartei
