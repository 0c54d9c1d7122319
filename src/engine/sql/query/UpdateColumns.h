// The columns that an INSERT or UPDATE writes, and their values.
#pragma once

#include "engine/sql/query/QuerySources.h"

#include <cstdint>

namespace kartei {

// The values of INSERT … SELECT become the columns of its prepared result, as its cursor numbers
// them.
void BuildInsertSelectValues(TKarteiQueryManager& query);
// Afterwards each has the number of its field in the first table, and there is a value for each.
void VerifyUpdateColumns(const TKarteiQuerySources& sources);
// As the conditions: parameters get their types the first time.
void VerifyUpdateValues(const TKarteiQuerySources& sources, bool setupParameters);

// Evaluates the values and writes them into a record of the first table, one after the other. The
// event gets that record.
void PutUpdateValues(const TKarteiQuerySources& sources, std::uint8_t* record,
                     const TKarteiEvaluateFieldEvent& onField);

} // namespace kartei
