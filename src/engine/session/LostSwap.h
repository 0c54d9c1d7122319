// A table whose files were changing places when the program died, in a folder without the journal
// that would tell so: an older build has left it, or it was copied without hidden or open files.
#pragma once

#include <string>

namespace kartei {

class TKarteiEngineManager;

// Gives the table its files back where its data file is missing: those of the new table, or of the
// old one when the new isn't complete. False when there aren't both. The directory ends with its
// slash, and nobody renames anything there meanwhile.
bool FinishLostSwap(TKarteiEngineManager& engine, const std::string& directory,
                    const std::string& tableName);

} // namespace kartei
