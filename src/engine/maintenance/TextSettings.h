// The settings of a table's full-text index, its stop words and the characters of words, as they
// lie in the index file: a stream of bytes on pages of their own. Whoever empties the index file
// puts them back.
#pragma once

#include "engine/storage/IndexFile.h"
#include "engine/support/Compression.h"

#include <vector>

namespace kartei {

class TKarteiTextSettings {
public:
    // False when they are damaged. Then, as in a table that has none, the usual settings hold.
    bool Load(TKarteiIndexFile& file);
    void Store(TKarteiIndexFile& file) const; // into an empty file

private:
    bool ReadPages(TKarteiIndexFile& file);
    bool IsReadable(int pageSize) const;

    std::vector<TKarteiBytes> FPages;
};

} // namespace kartei
