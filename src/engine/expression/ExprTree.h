// Searches, copies, compares and changes whole expressions.
#pragma once

#include "engine/expression/ExprToken.h"

#include <functional>
#include <string>

namespace kartei {

bool ExprHasToken(const TKarteiExprToken& token,
                  const std::function<bool(const TKarteiExprToken&)>& isOfKind);
bool ExprHasFieldReference(const TKarteiExprToken& token);
bool ExprHasConstant(const TKarteiExprToken& token);
bool ExprHasNotOperator(const TKarteiExprToken& token);       // doesn't look below a + or - sign
bool ExprHasNonAggregateField(const TKarteiExprToken& token); // outside of SUM, COUNT and the like
bool ExprHasTextSearch(const TKarteiExprToken& token);
bool ExprHasAggregate(const TKarteiExprToken& token); // not inside an etCOMPARE node

bool IsAggregateOperator(TKarteiExprOperator op);

TKarteiExprToken* FindFirstFieldToken(TKarteiExprToken& token); // null when there is none
// Returns the operand that comes last in the source text. Messages about a comparison point to it.
const TKarteiExprToken& FindLastPositionedToken(const TKarteiExprToken& token);

// ReverseCompareToken changes a < b to b > a. The other two functions are its steps.
void ReverseCompareOperator(TKarteiExprToken& token);
void SwapOperands(TKarteiExprToken& token);
void ReverseCompareToken(TKarteiExprToken& token);

// Exchanges two subtrees, but not the UpperExpToken of `a` and `b`.
void ExchangeSubTrees(TKarteiExprToken& a, TKarteiExprToken& b);

// Changes the tree to "tree AND condition", or to the condition if the tree is null.
void AddAndToken(TKarteiExprTokenPtr& tree, TKarteiExprTokenPtr condition);

TKarteiExprTokenPtr CopyExprTokens(const TKarteiExprToken* token); // null for null
bool CompareExprTokens(const TKarteiExprToken* a, const TKarteiExprToken* b);

// Returns the expression for people to read, with commas between the arguments of functions.
std::string ExprTokensToText(const TKarteiExprToken* token);

} // namespace kartei
