// Makes the tree of a whole index at once: the keys are collected, sorted and laid into pages in
// their order, which is many times as fast as adding them one by one.
#pragma once

#include "engine/cursor/IndexKeys.h"
#include "engine/cursor/IndexTree.h"

#include <cstdint>
#include <vector>

namespace kartei {

// Keys with their record numbers.
class TKarteiKeyList {
public:
    explicit TKarteiKeyList(const TKarteiIndexKeys& keys) : FKeys(keys) {}

    void Reserve(int count);
    void Add(const std::uint8_t* record, int recordNumber); // the record's key
    int Count() const { return static_cast<int>(FOrder.size()); }

    // Equal keys stay in the order in which they were added.
    void Sort();
    // Of a sorted list: takes all keys out that equal the one before. The result is their records.
    std::vector<int> RemoveDuplicates();

    const std::uint8_t* Key(int index) const { return Entry(FOrder[index]); } // from 0
    int RecordNumber(int index) const {
        return LoadValue<std::int32_t>(Key(index) + FKeys.KeySize());
    }

private:
    std::size_t EntrySize() const { return FKeys.KeySize() + sizeof(std::int32_t); }
    const std::uint8_t* Entry(std::uint32_t number) const {
        return FEntries.data() + number * EntrySize();
    }

    const TKarteiIndexKeys& FKeys;
    std::vector<std::uint8_t> FEntries;
    std::vector<std::uint32_t> FOrder;
};

// Fills the pages of an empty index, in exclusive use or under the write lock.
class TKarteiIndexBuilder {
public:
    TKarteiIndexBuilder(TKarteiIndexFile& file, const TKarteiIndexKeys& keys)
        : FFile(file), FKeys(keys), FTree(file, keys) {}

    void AddKey(const std::uint8_t* key, int recordNumber) { // in ascending order
        AddEntry(0, key, recordNumber, 1);
    }
    void Finish(); // without it the index stays empty

private:
    bool IsFull(const TKarteiPage& page) const;
    void AddEntry(std::size_t level, const std::uint8_t* key, int pointer, int lowerKeyCount);
    void ClosePage(std::size_t level);

    TKarteiIndexFile& FFile;
    const TKarteiIndexKeys& FKeys;
    TKarteiIndexTree FTree;
    std::vector<TKarteiHeld<TKarteiPage>> FPages; // the last one of each level, leaves first
};

} // namespace kartei
