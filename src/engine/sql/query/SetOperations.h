// UNION, INTERSECT and EXCEPT. Rows count as equal if their hashes are equal. BLOBs aren't part of
// the hash.
#pragma once

#include "engine/sql/query/ResultTable.h"

namespace kartei {

// Combines the table of the first SELECT with the results of the next ones, from left to right.
// Then applies the TOP of the first SELECT. Does nothing if there is only one SELECT.
void MergeResultSets(const TKarteiQueryManager& query, TKarteiResultTable& table);

} // namespace kartei
