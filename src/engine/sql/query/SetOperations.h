// UNION, INTERSECT and EXCEPT. Rows are equal if their hashes are, which don't include BLOBs.
#pragma once

#include "engine/sql/query/ResultTable.h"

namespace kartei {

// Combines the table of the first SELECT with the results of the next ones, from left to right.
// Then cuts it to the first one's TOP. Does nothing if there is only one SELECT.
void MergeResultSets(const TKarteiQueryManager& query, TKarteiResultTable& table);

} // namespace kartei
