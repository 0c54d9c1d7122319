// The settings of a table's full-text index: its stop words and the characters of words. They lie
// in the index file, on pages of their own; whoever empties that file puts them back.
#pragma once

#include "engine/fulltext/WordLists.h"
#include "engine/session/TableDefinition.h"

namespace kartei {

class TKarteiTextSettings {
public:
    std::vector<std::string> StopWords = GetDefaultTextIndexStopWords();
    TKarteiCharSet SpaceChars = GetDefaultTextIndexSpaceChars();
    TKarteiCharSet IncludeChars = GetDefaultTextIndexIncludeChars();

    // False when they are damaged. Then, as in a table that has none, the usual settings hold.
    bool Load(TKarteiIndexFile& file);
    void Store(TKarteiIndexFile& file) const; // into an empty file; the usual ones need no page
    void Take(const TKarteiTableDefinition& definition); // what it doesn't leave out

    bool operator==(const TKarteiTextSettings&) const = default;
};

} // namespace kartei
