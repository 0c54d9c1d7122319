// The tree of one index.
//
// Leaves hold the keys with their record numbers and are chained in key order. Each entry of an
// inner page has the first key of the page below it and the number of keys under it, so that a
// single descent gives a key's sequence number.
#pragma once

#include "engine/cursor/IndexKeys.h"
#include "engine/storage/IndexFile.h"

#include <vector>

namespace kartei {

// Thrown during a walk through the pages if another user has changed the table. TKarteiCursor::Walk
// catches it and starts the walk again.
struct TKarteiRestart {};

// The place of a key in a leaf. Keeps the page in memory while it exists.
struct TKarteiIndexPlace {
    TKarteiHeld<TKarteiPage> Page; // null: there is no such key
    int KeyCounter = 0;
    int SequenceNumber = 0; // in the whole index, from 1; only with key statistics

    explicit operator bool() const { return Page != nullptr; }
    const std::uint8_t* Key() const { return Page->GetKey(KeyCounter); }
    int RecordNumber() const { return Page->GetRecordNumber(KeyCounter); }
};

class TKarteiIndexTree {
public:
    // Without a reader, the caller must have the table's write lock or exclusive use. With a
    // reader, every call can throw TKarteiRestart.
    TKarteiIndexTree(TKarteiIndexFile& file, const TKarteiIndexKeys& keys,
                     TKarteiBlockReader* reader = nullptr)
        : FFile(file), FKeys(keys), FReader(reader) {}

    TKarteiIndexPlace First();
    TKarteiIndexPlace Last();
    // `length` is the number of bytes of the keys to compare.
    TKarteiIndexPlace FirstNotBelow(const std::uint8_t* key, int length);
    TKarteiIndexPlace LastNotAbove(const std::uint8_t* key, int length);
    TKarteiIndexPlace FirstNotBelow(const std::uint8_t* key) {
        return FirstNotBelow(key, FKeys.KeySize());
    }
    TKarteiIndexPlace LastNotAbove(const std::uint8_t* key) {
        return LastNotAbove(key, FKeys.KeySize());
    }
    TKarteiIndexPlace Find(const std::uint8_t* key); // exactly this key
    TKarteiIndexPlace FindBySequenceNumber(int sequenceNumber);
    int CountSequenceNumber(const TKarteiIndexPlace& place); // also without key statistics
    // The index must have key statistics (see NoKeyStatistics).
    int KeyCount();
    // Moves to the neighbouring key. At the end, returns false and doesn't move.
    bool Next(TKarteiIndexPlace& place);
    bool Prior(TKarteiIndexPlace& place);

    // Changes need the write lock. If a change throws, the index has its old state.
    bool KeyExists(const std::uint8_t* key) { return bool(Find(key)); }
    void AddKey(const std::uint8_t* key, int recordNumber); // the key must be new
    void RemoveKey(const std::uint8_t* key); // throws KARTEI_INDEXCORRUPT if the key is missing
    void ReplaceKey(const std::uint8_t* oldKey, const std::uint8_t* newKey, int recordNumber);

    // Pages, for checking, measuring and deleting a whole index.
    TKarteiHeld<TKarteiPage> GetRootPage();           // null: the index is empty
    TKarteiHeld<TKarteiPage> GetPage(int pageNumber); // throws KARTEI_INDEXCORRUPT if it is empty
    TKarteiHeld<TKarteiPage> AllocatePage();
    void AddToFreePages(TKarteiPage& page); // puts it on the chain of free pages

private:
    // One level of the path from the root (level 0) to a leaf: the page, and those of its
    // neighbours that a change may need.
    struct TLevel {
        TKarteiHeld<TKarteiPage> Page;
        int Entry = 0; // leads to the next level; in the leaf, the key's entry
        TKarteiHeld<TKarteiPage> Left;
        TKarteiHeld<TKarteiPage> Right;
        TKarteiHeld<TKarteiPage> New; // gets the second half of Page if it is split
    };
    using TPath = std::vector<TLevel>;

    template <class TChoose>
    TKarteiIndexPlace Descend(TChoose choose);
    int FirstEntryNotBelow(const TKarteiPage& page, const std::uint8_t* key, int length) const;
    int FirstEntryAbove(const TKarteiPage& page, const std::uint8_t* key, int length) const;
    TKarteiHeld<TKarteiPage> GetNeighbour(const TKarteiPage& page, TKarteiDirection direction);

    TPath PathTo(const std::uint8_t* key);
    void AdjustKeyCounts(TPath& path, int difference);
    void UpdateParentKey(TPath& path, int level);
    void SetRoot(const TKarteiPage* page);
    static void MoveEntries(TKarteiPage& from, int first, int count, TKarteiPage& to, int after);
    static void InsertPageEntry(TKarteiPage& parent, int after, const TKarteiPage& child);
    static void InsertLeafKey(TKarteiPage& leaf, int& entry, const std::uint8_t* key,
                              int recordNumber);

    void AllocatePagesForSplit(TPath& path, TKarteiHeld<TKarteiPage>& newRoot);
    void DiscardNewPages(TPath& path);
    void SplitPages(TPath& path, TKarteiPage* newRoot);
    void DividePage(TKarteiPage& page, int moved, TKarteiPage& added);

    void GetNeighboursForRemoval(TPath& path);
    void RemoveEntry(TPath& path, int level); // of an inner page
    void RebalanceAfterRemoval(TPath& path, int level);
    void RemovePage(TPath& path, int level);
    void MergeOrBalancePage(TPath& path, int level);
    void RemoveNeedlessRoot(TPath& path);

    TKarteiIndexFile& FFile;
    const TKarteiIndexKeys& FKeys;
    TKarteiBlockReader* const FReader;
};

} // namespace kartei
