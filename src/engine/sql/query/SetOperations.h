// UNION, INTERSECT and EXCEPT. Rows are equal when their hashes are, to which BLOBs add nothing.
#pragma once

#include "engine/sql/query/ResultTable.h"

namespace kartei {

// Combines the table of the first SELECT with the results of those behind it, from left to right,
// and then cuts it to the first one's TOP. Does nothing where none follows.
void MergeResultSets(const TKarteiQueryManager& query, TKarteiResultTable& table);

} // namespace kartei
