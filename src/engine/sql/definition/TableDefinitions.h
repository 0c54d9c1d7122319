// Converts a parsed CREATE TABLE, CREATE INDEX or ALTER TABLE to definitions for a cursor. Throws
// KARTEI_SQLPARSE if a column is unknown or duplicate. The cursor checks everything else.
#pragma once

#include "engine/session/TableDefinition.h"

#include <optional>

namespace kartei {

class TKarteiCursor;
class TKarteiQueryManager;

TKarteiTableDefinition BuildTableDefinition(TKarteiQueryManager& query);

// `table` must be open for these two functions.
TKarteiIndexDefinition BuildIndexDefinition(TKarteiQueryManager& query, const TKarteiCursor& table);
// Returns std::nullopt if the statement changes nothing.
std::optional<TKarteiTableDefinition> AlteredTableDefinition(TKarteiQueryManager& query,
                                                             const TKarteiCursor& table);

} // namespace kartei
