// Questions about whole expressions, copies of them, and the small changes that optimisers make.
#pragma once

#include "engine/expression/ExprToken.h"

#include <functional>
#include <string>

namespace kartei {

// Whether a node of the kind is anywhere in the tree.
bool ExprHasToken(const TKarteiExprToken& token,
                  const std::function<bool(const TKarteiExprToken&)>& isOfKind);
bool ExprHasFieldReference(const TKarteiExprToken& token);
bool ExprHasConstant(const TKarteiExprToken& token);
bool ExprHasNotOperator(const TKarteiExprToken& token);       // below a sign it isn't looked for
bool ExprHasNonAggregateField(const TKarteiExprToken& token); // outside of SUM, COUNT and the like
bool ExprHasTextSearch(const TKarteiExprToken& token);
bool ExprHasAggregate(const TKarteiExprToken& token); // not inside an etCOMPARE node

bool IsAggregateOperator(TKarteiExprOperator op);

TKarteiExprToken* FindFirstFieldToken(TKarteiExprToken& token); // null when there is none
// The operand that stands last in the source text, where messages about a comparison point.
const TKarteiExprToken& FindLastPositionedToken(const TKarteiExprToken& token);

// a < b becomes b > a.
void ReverseCompareOperator(TKarteiExprToken& token);
void SwapOperands(TKarteiExprToken& token);
void ReverseCompareToken(TKarteiExprToken& token);

// Two nodes change places below the nodes above them. Their UpperExpToken stay as they are.
void ExchangeSubTrees(TKarteiExprToken& a, TKarteiExprToken& b);

// The tree becomes "tree AND condition", or the condition where there is no tree yet.
void AddAndToken(TKarteiExprTokenPtr& tree, TKarteiExprTokenPtr condition);

TKarteiExprTokenPtr CopyExprTokens(const TKarteiExprToken* token); // null of null
bool CompareExprTokens(const TKarteiExprToken* a, const TKarteiExprToken* b);

// For people: the functions' arguments stand between commas.
std::string ExprTokensToText(const TKarteiExprToken* token);

} // namespace kartei
