// Chooses the driver of a query's joins, the table that is read first, and explains it in the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// Chooses the driver, the table that is read first. This is the driver of the joins as written,
// unless another table has fewer records and the joins can still use indexes as well. Counts only
// records that pass the active filters. In an UPDATE or DELETE, the driver is always the changed
// table.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// Joins the conditions into one expression for the plan, with the target table on the right.
TKarteiExprTokenPtr CombineForPlan(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
