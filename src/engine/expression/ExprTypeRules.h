// Which types operators, functions and CAST accept, and which type their result has.
#pragma once

#include "engine/expression/ExprToken.h"

#include <string>

namespace kartei {

// What an operand may be: one of the data types, with one of the sub-types.
struct TKarteiTypeRule {
    TKarteiDataTypeSet DataTypes;
    TKarteiSubTypeSet SubTypes;
};

// These functions return the rule for an operand, or null if every operand is allowed.
const TKarteiTypeRule* LeftOperandRule(TKarteiExprOperator op);
const TKarteiTypeRule* RightOperandRule(TKarteiExprOperator op, const TKarteiExprToken& left,
                                        const TKarteiExprToken& right);
// Returns the rule for an argument that must have the type of `reference`.
const TKarteiTypeRule* SameTypeArgumentRule(const TKarteiExprToken& reference,
                                            const TKarteiExprToken& argument);
const TKarteiTypeRule* CastSourceRule(int targetType);

// The kinds of values that functions ask for.
enum TKarteiTypeFamily {
    tfString, // also memos, but no wide strings
    tfBlob,
    tfStringNumericDateTime,
    tfBoolean, // also whole numbers
    tfNumeric,
    tfNumericDateTime,
    tfInteger,
    tfDateTime
};
const TKarteiTypeRule& FamilyOperandRule(TKarteiTypeFamily family, const TKarteiExprToken& token);

// Returns dtUnknown if the types can't be combined.
TKarteiDataType BinaryResultType(TKarteiExprOperator op, int left, int right);
TKarteiSubType BinaryResultSubType(TKarteiExprOperator op, const TKarteiExprToken& left,
                                   const TKarteiExprToken& right);

// Returns for example "Date, Time, or Timestamp", or "NULL" if no type is allowed.
std::string TypeRuleText(const TKarteiTypeRule& rule);

} // namespace kartei
