// Repairs a table if a program has crashed while replacing its files, and the journal that could
// undo this is missing. An older version of the program may have left the folder like this, or it
// was copied without hidden or open files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Restores the files of a table whose data file is missing: those of the new table, or of the old
// one if the new one isn't complete. Returns false if it doesn't find both. `directory` must end
// with a slash, and no other code may rename files there at this time.
bool FinishLostSwap(TKarteiEngineManager& engine, const std::string& directory,
                    const std::string& tableName);

} // namespace kartei
