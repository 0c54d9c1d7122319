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

// Each is null where nothing is checked.
const TKarteiTypeRule* LeftOperandRule(TKarteiExprOperator op);
const TKarteiTypeRule* RightOperandRule(TKarteiExprOperator op, const TKarteiExprToken& left,
                                        const TKarteiExprToken& right);
// An argument that must go together with another one, or with a function's declared parameter.
const TKarteiTypeRule* ArgumentRule(const TKarteiExprToken& reference,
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
const TKarteiTypeRule& FamilyRule(TKarteiTypeFamily family, const TKarteiExprToken& token);

// dtUnknown for types that don't go together.
TKarteiDataType BinaryResultType(TKarteiExprOperator op, int left, int right);
TKarteiSubType BinaryResultSubType(TKarteiExprOperator op, const TKarteiExprToken& left,
                                   const TKarteiExprToken& right);

// "Date, Time, or Timestamp"; "NULL" where nothing is allowed.
std::string TypeRuleText(const TKarteiTypeRule& rule);

} // namespace kartei
