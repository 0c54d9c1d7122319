// Repairs a table if a program has crashed while replacing its files, and there is no journal to
// undo this. This happens if an older version of the program has crashed, or if the folder was
// copied without its hidden or open files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Restores a table whose data file is missing, from the files of the new table, or of the old one
// if the new one isn't complete. Returns false if the folder doesn't have the files of both tables.
// `directory` must end with a slash, and no other code may rename files there at this time.
bool FinishCrashedSwap(TKarteiEngineManager& engine, const std::string& directory,
                       const std::string& tableName);

} // namespace kartei
