// Returns a parsed statement as a line of text: its kind, and everything that differs from an empty
// statement.
#pragma once

#include "engine/sql/model/QueryManager.h"

#include <string>

namespace kartei {

std::string DumpStatement(const TKarteiQueryManager& query);

} // namespace kartei
