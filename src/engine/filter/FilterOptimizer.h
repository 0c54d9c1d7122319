// Rates how far a table's indexes can answer a condition, and sorts the condition's parts: those
// that leave the fewest records to read come first.
#pragma once

#include "engine/expression/ExprToken.h"

namespace kartei {

class TKarteiCursor;

// Determines for every node of the condition how far indexes can answer it. Needs read access. With
// calculateCosts, also counts the matching records. If an index would find far too many for one
// side of an AND, this side is only tested on the records of the other side.
TKarteiOptimizeLevel RateExpression(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                    bool calculateCosts);

// Sorts the conditions that are joined by AND at the top of the tree by the ratings of
// RateExpression: the cheapest first, those that no index answers last. Returns whether the order
// has changed.
bool RewriteExpression(TKarteiExprTokenPtr& tree, bool useCosts);

} // namespace kartei
