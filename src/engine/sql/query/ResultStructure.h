// Defines the columns of a SELECT's result. The result is a new table or, if it is live, a cursor
// on the query's only table.
#pragma once

#include "engine/sql/query/ResultColumns.h"

namespace kartei {

// How the rows that are read become rows of the result.
enum TKarteiResultRowKind {
    rkPlainRows,
    rkDistinctRows,
    rkGroupedRows,
    rkSingleRow,
    rkIdentityRow
};

// Position of the secondary index for distinct or grouped rows.
inline constexpr int ResultIndexPos = 1;

// Returns the definition of the result's table, and sets the columns' CountNum and SumNum. The
// table's primary index sorts the rows. Without ORDER BY and GROUP BY, the index has the fields of
// `driver`'s primary key that are in the result. `driver` is the table that is read first. For
// INTERSECT, an extra last field marks the rows that both SELECTs return.
TKarteiTableDefinition BuildResultDefinition(const TKarteiQuerySources& sources,
                                             TKarteiResultColumns& columns,
                                             TKarteiResultRowKind rowKind,
                                             const TKarteiSourceTable* driver);

// Makes the cursor of the query's only table show the result's columns.
void SetLiveResultFieldMapping(const TKarteiResultColumns& columns, TKarteiCursor& cursor);

} // namespace kartei
