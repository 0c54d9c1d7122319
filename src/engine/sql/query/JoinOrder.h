// Chooses which table a query with joins reads first (the driver), and explains it in the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// Returns the joins in the statement's order. But a SELECT begins with a smaller table if it can
// use indexes equally well then.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// Joins the conditions with AND for the query plan. Puts the target table of `join` on the right of
// comparisons.
TKarteiExprTokenPtr CombineForPlan(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
