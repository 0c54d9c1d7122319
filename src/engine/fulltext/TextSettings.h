// The settings of a table's full-text index: its stop words, and which characters form words. Code
// that empties the index file must store them again.
#pragma once

#include "engine/fulltext/WordLists.h"
#include "engine/session/TableDefinition.h"

namespace kartei {

class TKarteiTextSettings {
public:
    std::vector<std::string> StopWords = GetDefaultTextIndexStopWords();
    TKarteiCharSet SpaceChars = GetDefaultTextIndexSpaceChars();
    TKarteiCharSet IncludeChars = GetDefaultTextIndexIncludeChars();

    // Loads the defaults if the settings are missing or damaged. Returns false if they are damaged.
    bool LoadUnlessDamaged(TKarteiIndexFile& file);
    void Store(TKarteiIndexFile& file) const; // the file must be empty; defaults aren't stored
    void ApplyDefinition(const TKarteiTableDefinition& definition); // only what the definition sets

    bool operator==(const TKarteiTextSettings&) const = default;
};

} // namespace kartei
