// Rates how far a table's indexes can answer a condition, and sorts the condition's parts.
#pragma once

#include "engine/expression/ExprToken.h"

namespace kartei {

class TKarteiCursor;

// Determines for every node of the condition how far indexes can answer it. Needs read access. If
// calculateCosts is set, also estimates how many records match, and ignores indexes that cost more
// than they save.
TKarteiOptimizeLevel RateExpression(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                    bool calculateCosts);

// Sorts the parts of a condition such as "a AND b AND c". Parts that indexes answer cheaply come
// first, parts without an index last. Returns whether the order has changed. Call RateExpression()
// first.
bool RewriteExpression(TKarteiExprTokenPtr& tree, bool useCosts);

} // namespace kartei
