// Repairs a table whose files were being replaced when a program crashed. The journal can't undo
// this if the program was an older version, or if the folder was copied without its hidden or open
// files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Call this if a table's data file is missing. If a program has crashed while replacing the table
// by a new one, restores the new one or, if its files are incomplete, the old one. Returns false if
// this isn't possible. `directory` must end with "/". No other code may rename files there
// meanwhile.
bool FinishOrUndoCrashedSwap(TKarteiEngineManager& engine, const std::string& directory,
                             const std::string& tableName);

} // namespace kartei
