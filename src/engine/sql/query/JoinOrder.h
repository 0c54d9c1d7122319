// Chooses the driver of a query's joins, which is the table that is read first, and explains it in
// the plan.
#pragma once

#include "engine/sql/query/JoinTree.h"

namespace kartei {

// If another table has fewer records than the declared driver, it becomes the driver, unless the
// joins could then use indexes less well. Only records that pass the active filters count. An
// UPDATE or DELETE keeps its driver, which is the changed table.
TKarteiJoin OptimizeJoinOrder(const TKarteiQuerySources& sources, const TKarteiJoinTree& tree);

// Returns the conditions as one expression for the plan, with the target table on the right side of
// comparisons.
TKarteiExprTokenPtr JoinExpressionOf(const TKarteiJoin& join, const TKarteiConditions& conditions);

} // namespace kartei
