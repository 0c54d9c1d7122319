// UNION, INTERSECT and EXCEPT. Rows with the same hash count as equal. BLOBs aren't part of the
// hash.
#pragma once

#include "engine/sql/query/ResultTable.h"

namespace kartei {

// Combines the table of the first SELECT with the results of the next ones, from left to right,
// then applies the first one's TOP.
void MergeResultSets(const TKarteiQueryManager& query, TKarteiResultTable& table);

} // namespace kartei
