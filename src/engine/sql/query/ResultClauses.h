// The clauses of a SELECT that name columns of its result: ORDER BY, GROUP BY, HAVING, DISTINCT.
#pragma once

#include "engine/sql/query/ResultColumns.h"

#include <optional>

namespace kartei {

// Check the columns of a clause, and set each item's FieldNum to the number of its result column.
void VerifyOrderByColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns);
void VerifyGroupByColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns);
void VerifyDistinctColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns);
// Checks HAVING. Replaces its columns and aggregates by fields of the result.
void VerifyHavingCondition(const TKarteiQuerySources& sources, const TKarteiResultColumns& columns);

// Returns the table's first index that has the result's order.
std::optional<int> FindOrderByIndex(const TKarteiQuerySources& sources,
                                    const TKarteiResultColumns& columns,
                                    const TKarteiSourceTable& table);

} // namespace kartei
