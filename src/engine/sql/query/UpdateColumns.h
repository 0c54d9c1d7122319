#pragma once

#include "engine/sql/query/QuerySources.h"

#include <cstdint>

namespace kartei {

// For INSERT … SELECT: adds a value for each column of the prepared SELECT. The value refers to the
// column by its number in the result's cursor.
void BuildInsertSelectValues(TKarteiQueryManager& query);
// Finds the columns in the first table and sets their FieldNum. Throws unless there are as many
// values as columns.
void VerifyUpdateColumns(const TKarteiQuerySources& sources);
// With setupParameters, gives the statement's parameters the types of their columns.
void VerifyUpdateValues(const TKarteiQuerySources& sources, bool setupParameters);

// Writes the values one after the other to `record`, a record of the first table. onField gets
// `record` too, so that a value can use those written before it.
void PutUpdateValues(const TKarteiQuerySources& sources, std::uint8_t* record,
                     const TKarteiEvaluateFieldEvent& onField);

} // namespace kartei
