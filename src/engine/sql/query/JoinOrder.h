// Chooses the driver of a query's joins, the table that is read first, and explains it in the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// A table with fewer records than the driver of the joins as written becomes the driver, unless the
// joins could then use indexes less well. Counts only records that pass the active filters. An
// UPDATE or DELETE keeps the changed table as its driver.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// Returns the conditions as one expression for the plan, with the target table on the right.
TKarteiExprTokenPtr CombineForPlan(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
