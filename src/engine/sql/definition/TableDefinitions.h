// Turns what CREATE TABLE, CREATE INDEX and ALTER TABLE say into the definitions that a cursor
// takes. Unknown and duplicate columns raise KARTEI_SQLPARSE at their place in the text; whether a
// table can be made of the result is the cursor's matter.
#pragma once

#include "engine/session/TableDefinition.h"

#include <optional>

namespace kartei {

class TKarteiCursor;
class TKarteiQueryManager;

TKarteiTableDefinition NewTableDefinition(TKarteiQueryManager& query);

// These two read the open table.
TKarteiIndexDefinition NewIndexDefinition(TKarteiQueryManager& query, const TKarteiCursor& table);
// Nothing when the statement changes nothing.
std::optional<TKarteiTableDefinition> AlteredTableDefinition(TKarteiQueryManager& query,
                                                             const TKarteiCursor& table);

} // namespace kartei
