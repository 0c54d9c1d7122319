// Repairs a table whose files were being replaced when a program crashed. The journal can't undo
// this if the program was an older version, or if the folder was copied without its hidden or open
// files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Call this if a table's data file is missing, since a program may have crashed while replacing the
// table. Restores the new table or, if its files are incomplete, the old one. Returns false if the
// folder has files of only one table. `directory` must end with "/". No other code may rename files
// there meanwhile.
bool FinishOrUndoCrashedSwap(TKarteiEngineManager& engine, const std::string& directory,
                             const std::string& tableName);

} // namespace kartei
