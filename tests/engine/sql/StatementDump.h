// A parsed statement as one line of text: its kind, then all that differs from an empty one.
#pragma once

#include "engine/sql/model/QueryManager.h"

#include <string>

namespace kartei {

std::string DumpStatement(const TKarteiQueryManager& query);

} // namespace kartei
