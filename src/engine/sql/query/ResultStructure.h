// What the result of a SELECT is made of: a table of its own with hidden helper fields and with the
// indexes that order and group its rows, or another view of its one source table.
#pragma once

#include "engine/sql/query/ResultColumns.h"

namespace kartei {

// How the rows that are read become the rows of a table of its own.
enum TKarteiResultShape { shPlainRows, shDistinctRows, shGroupedRows, shSingleRow, shIdentityRow };

// The one secondary index of distinct and of grouped rows.
inline constexpr int ResultIndexPos = 1;

// The primary index has the order of the result; without ORDER BY and GROUP BY that of the driver's
// primary key, as far as it is among the columns. The columns learn their helper fields. The last
// field is the mark of INTERSECT, where the query has one.
TKarteiTableDefinition BuildResultDefinition(const TKarteiQuerySources& sources,
                                             TKarteiResultColumns& columns,
                                             TKarteiResultShape shape,
                                             const TKarteiSourceTable* driver);

// The cursor of the one source table shows the columns instead of its own fields.
void SetLiveResultFieldMapping(const TKarteiResultColumns& columns, TKarteiCursor& cursor);

} // namespace kartei
