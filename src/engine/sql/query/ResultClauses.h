// The clauses of a SELECT that name columns of its result: ORDER BY, GROUP BY, HAVING, DISTINCT.
#pragma once

#include "engine/sql/query/ResultColumns.h"

#include <optional>

namespace kartei {

// Afterwards each item has the number of its result column as its FieldNum.
void VerifyOrderByColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns);
void VerifyGroupByColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns);
void VerifyDistinctColumns(TKarteiQueryManager& query, const TKarteiResultColumns& columns);
// Afterwards its columns and aggregates are fields of the result.
void VerifyHavingCondition(const TKarteiQuerySources& sources, const TKarteiResultColumns& columns);

// The first index of the table that has its records in the order of the result.
std::optional<int> FindOrderByIndex(const TKarteiQuerySources& sources,
                                    const TKarteiResultColumns& columns,
                                    const TKarteiSourceTable& table);

} // namespace kartei
