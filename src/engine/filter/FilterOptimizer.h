// Tells how far the indexes of a table answer a condition, and puts first what leaves the fewest
// records to read.
#pragma once

#include "engine/expression/ExprToken.h"

namespace kartei {

class TKarteiCursor;

// Rates every node. With costs it counts the records that match, and a condition whose index would
// give far too many is left to be tested on the records that the other side of its AND finds. The
// caller has read access.
TKarteiOptimizeLevel RateExpression(TKarteiCursor& cursor, TKarteiExprToken& condition,
                                    bool calculateCosts);

// Sorts the conditions that are joined by AND at the top of a rated tree: the best one first, those
// that no index answers last and in their order. True when anything has moved.
bool RewriteExpression(TKarteiExprTokenPtr& tree, bool useCosts);

} // namespace kartei
