// Builds the tree of a whole index from sorted keys, much faster than by adding single keys.
#pragma once

#include "engine/cursor/IndexKeys.h"
#include "engine/cursor/IndexTree.h"

#include <cstdint>
#include <vector>

namespace kartei {

// The index must be empty, and the table open exclusively or under the write lock.
class TKarteiIndexBuilder {
public:
    TKarteiIndexBuilder(TKarteiIndexFile& file, const TKarteiIndexKeys& keys)
        : FFile(file), FKeys(keys), FTree(file, keys) {}

    void AddKey(const std::uint8_t* key, int recordNumber) { // in ascending order
        AddEntry(0, key, recordNumber, 1);
    }
    void Finish(); // without it the index stays empty

private:
    bool IsFullEnough(const TKarteiPage& page) const;
    void AddEntry(std::size_t level, const std::uint8_t* key, int pointer, int lowerKeyCount);
    void ClosePage(std::size_t level);

    TKarteiIndexFile& FFile;
    const TKarteiIndexKeys& FKeys;
    TKarteiIndexTree FTree;
    std::vector<TKarteiHeld<TKarteiPage>> FPages; // the last page of each level, leaves first
};

} // namespace kartei
