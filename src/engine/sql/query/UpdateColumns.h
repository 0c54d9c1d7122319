// The columns that an INSERT or UPDATE writes, and their values.
#pragma once

#include "engine/sql/query/QuerySources.h"

#include <cstdint>

namespace kartei {

// For INSERT … SELECT: adds a value for each column of the prepared result, with the number that
// its cursor uses.
void BuildInsertSelectValues(TKarteiQueryManager& query);
// Finds the columns in the first table and sets their FieldNum. Throws unless there is a value for
// each.
void VerifyUpdateColumns(const TKarteiQuerySources& sources);
// setupParameters gives the parameters their types, as for conditions.
void VerifyUpdateValues(const TKarteiQuerySources& sources, bool setupParameters);

// Evaluates the values and writes them to a record of the first table, one after the other. onField
// gets that record.
void PutUpdateValues(const TKarteiQuerySources& sources, std::uint8_t* record,
                     const TKarteiEvaluateFieldEvent& onField);

} // namespace kartei
