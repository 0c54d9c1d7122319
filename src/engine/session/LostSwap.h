// Repairs a table if a program has crashed while replacing its files, and there is no journal to
// undo this: an older version has crashed, or the folder was copied without its hidden or open
// files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Call this if a table's data file is missing. If a program has crashed while replacing the table,
// restores the new table or, if its files aren't complete, the old one. Returns false unless the
// folder has files of both. `directory` must end with a slash, and no other code may rename files
// there meanwhile.
bool FinishOrUndoCrashedSwap(TKarteiEngineManager& engine, const std::string& directory,
                             const std::string& tableName);

} // namespace kartei
