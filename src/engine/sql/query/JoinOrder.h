// Chooses the table that drives the joins of a query, and says so in the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// A table with fewer records than the declared driver takes its place, unless indexes then answer
// the joins worse. Records count as far as they pass the filters in force. A table that is to be
// changed always drives.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// For the plan: as one tree, with the target table on the right of its comparisons.
TKarteiExprTokenPtr JoinExpressionOf(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
