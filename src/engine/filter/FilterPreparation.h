// Prepares a verified condition, so that indexes can answer it and records are tested quickly.
//
// Parts without columns are computed once and become constants of the type that they are compared
// with. Texts that end with a wildcard become comparisons of their first characters.
#pragma once

#include "engine/expression/Evaluation.h"
#include "engine/expression/ExprToken.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace kartei {

// Returns the prepared condition as a new tree. In `token`, changes only the values of the nodes.
// Throws if a constant can't be computed, such as SQRT(-1). The flags are those of
// TKarteiFilterOptions.
TKarteiExprTokenPtr PrepareFilterTokens(TKarteiExprToken& token, int localeID, bool caseInsensitive,
                                        bool noPartialMatch,
                                        const TKarteiEvaluateFieldEvent& onField);

// Returns the expression's value as a constant of typeToken's type. Texts keep their own type.
// `cutDifference` gets the result of ConvertConstantToFieldType.
TKarteiExprTokenPtr EvaluateConstantToken(const TKarteiExprToken& typeToken,
                                          TKarteiExprToken& exprToken,
                                          const std::uint8_t* recordData, int localeID,
                                          const TKarteiEvaluateFieldEvent& onField,
                                          int* cutDifference = nullptr);

// Converts the constant to typeToken's type. If the type can't hold the number, stores a value near
// it (2 for 2.5) and sets InvalidValue. Returns 1 if the number is above the stored value, -1 if it
// is below, otherwise 0.
int ConvertConstantToFieldType(TKarteiExprToken& constant, const TKarteiExprToken& typeToken);

// Returns "Sm" for "Sm*": the text before the wildcards if they are all at the end, otherwise
// std::nullopt. Removes escape characters; `escape` is 0 if there are none.
std::optional<std::string> TrailingWildcardPrefix(std::string_view text, char wildcard,
                                                  char escape);

} // namespace kartei
