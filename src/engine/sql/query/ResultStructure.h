// Defines the result of a SELECT: a new table or, if the result is live, the columns that the
// cursor of the query's only table shows.
#pragma once

#include "engine/sql/query/ResultColumns.h"

namespace kartei {

// How the rows that are read become rows of the result.
enum TKarteiResultShape { shPlainRows, shDistinctRows, shGroupedRows, shSingleRow, shIdentityRow };

// Position of the secondary index for distinct or grouped rows.
inline constexpr int ResultIndexPos = 1;

// Returns the definition of the result's table, and sets the columns' CountNum and SumNum. The
// primary index has the order of the result. Without ORDER BY and GROUP BY, this is the order of
// the primary key of `driver`, the table read first, as far as the result contains the key's
// fields. For INTERSECT, the last field marks the rows that both SELECTs have.
TKarteiTableDefinition BuildResultDefinition(const TKarteiQuerySources& sources,
                                             TKarteiResultColumns& columns,
                                             TKarteiResultShape shape,
                                             const TKarteiSourceTable* driver);

// Makes the cursor of the query's only table show the result's columns.
void SetLiveResultFieldMapping(const TKarteiResultColumns& columns, TKarteiCursor& cursor);

} // namespace kartei
