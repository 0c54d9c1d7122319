// Repairs a table whose files were being replaced when a program crashed. Needed if the journal
// can't undo this: the program was an older version, or the folder was copied without its hidden or
// open files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Call this if a table's data file is missing. If a program crashed while replacing the table,
// restores the new table or, if its files are incomplete, the old one. Returns false unless the
// folder has files of both. `directory` must end with "/", and no other code may rename files there
// meanwhile.
bool FinishOrUndoCrashedSwap(TKarteiEngineManager& engine, const std::string& directory,
                             const std::string& tableName);

} // namespace kartei
