// Chooses which table a query with joins reads first (the driver), and explains it in the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// Returns the joins in reading order. They begin as written, unless a SELECT can begin with a
// smaller table and use indexes equally well. Only records that pass the active filters count.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// Combines the conditions for the plan. Comparisons have the join's target table on the right.
TKarteiExprTokenPtr CombineForPlan(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
