// Chooses which table a query with joins reads first (the driver), and explains it in the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// Returns the joins in the statement's order, unless a SELECT can begin with a smaller table (fewer
// records that pass the active filters) and use indexes equally well.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// Joins the conditions with AND for the query plan. Puts the target table of `join` on the right of
// comparisons.
TKarteiExprTokenPtr CombineForPlan(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
