// Brings a verified condition into the form in which indexes can answer it and records are tested
// quickly.
//
// What has no column in it is computed once and becomes a constant of the type that it is compared
// with. Texts that end in a wildcard become comparisons of their first characters.
#pragma once

#include "engine/expression/Evaluation.h"
#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace kartei {

// Makes a new tree; of the given one only computed values change. Errors of constants, as of
// SQRT(-1), are raised here. The options are the filter's: "=" and "<>" ignore letter case, or take
// "*" for an ordinary character.
TKarteiExprTokenPtr PrepareFilterTokens(TKarteiExprToken& token, int localeID, bool caseInsensitive,
                                        bool noPartialMatch,
                                        const TKarteiEvaluateFieldEvent& onField);

// The expression's value as a constant of the other token's type. Texts keep their own type. The
// difference is the result of ConvertConstantToFieldType.
TKarteiExprTokenPtr EvaluateConstantToken(const TKarteiExprToken& typeToken,
                                          TKarteiExprToken& exprToken,
                                          const std::uint8_t* recordData, int localeID,
                                          const TKarteiEvaluateFieldEvent& onField,
                                          int* difference = nullptr);

// A number that the type can't hold is cut to one that it can, and InvalidValue is set: nothing of
// that type equals the number. The result is 1 where the number lies above what it became, -1 where
// it lies below, else 0.
int ConvertConstantToFieldType(TKarteiExprToken& constant, const TKarteiExprToken& typeToken);

// What stands before the wildcards when they are all at the end: "Sm" of "Sm*", without the escape
// characters (0: there are none). Nothing for any other text.
std::optional<std::string> TrailingWildcardPrefix(std::string_view text, char wildcard,
                                                  char escape);

} // namespace kartei
