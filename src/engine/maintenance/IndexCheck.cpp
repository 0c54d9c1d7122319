#include "engine/maintenance/IndexCheck.h"

#include "engine/cursor/PageWalk.h"

#include <algorithm>
#include <utility>

namespace kartei {

int BlocksInFile(const TKarteiBufferedFile& file) {
    if (file.IOBlockSize() == 0) return 0;
    const std::int64_t count = (file.GetSize() - file.HeaderSize()) / file.IOBlockSize();
    return static_cast<int>(std::clamp<std::int64_t>(count, 0, INT32_MAX));
}

// Returns 0 if there is no such entry.
static int LastEntryNotAbove(const TKarteiIndexKeys& keys, const TKarteiPage& page,
                             const std::uint8_t* key) {
    int low = 0;
    for (int high = page.NumberOfKeys(); low < high;) {
        const int middle = (low + high + 1) / 2;
        if (keys.CompareKeys(page.GetKey(middle), key) <= 0)
            low = middle;
        else
            high = middle - 1;
    }
    return low;
}

bool VerifyKeyEntry(TKarteiCursor& cursor, int indexPos, const std::uint8_t* key,
                    int recordNumber) {
    const TKarteiIndexKeys& keys = cursor.Keys(indexPos);
    const auto isSame = [&](const std::uint8_t* a, const std::uint8_t* b) {
        return keys.CompareKeys(a, b) == 0;
    };
    try {
        TKarteiIndexTree tree = cursor.Tree(indexPos);
        TKarteiHeld<TKarteiPage> page = tree.GetRootPage();
        for (int level = 1; page && level <= TKarteiPageWalk::MaxLevels; level++) {
            const int entry = LastEntryNotAbove(keys, *page, key);
            if (entry == 0) return false;
            if (page->IsLeaf())
                return isSame(page->GetKey(entry), key) &&
                       page->GetRecordNumber(entry) == recordNumber;
            TKarteiHeld<TKarteiPage> below = tree.GetPage(page->GetRecordNumber(entry));
            if (!isSame(page->GetKey(entry), below->GetKey(1))) return false;
            page = std::move(below);
        }
        return false;
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

// Checks `page` and all pages below it. Each of these must have the first key and the number of
// keys that the page above states.
static bool VerifyIndexPage(TKarteiCursor& cursor, const TKarteiIndexKeys& keys,
                            TKarteiPageWalk& walk, const TKarteiPage& page, int expectedCount,
                            int level) {
    walk.MarkSeen(page, level);
    for (int i = 1; i <= page.NumberOfKeys(); i++) {
        const int pointer = page.GetRecordNumber(i);
        if (page.IsLeaf()) {
            if (pointer < 1 || pointer > cursor.PhysicalRecordsUsed()) return false;
            continue;
        }
        const TKarteiHeld<TKarteiPage> below = walk.Tree().GetPage(pointer);
        if (keys.CompareKeys(page.GetKey(i), below->GetKey(1)) != 0 ||
            !VerifyIndexPage(cursor, keys, walk, *below, page.GetLowerKeyCount(i), level + 1))
            return false;
    }
    return page.NoKeyStatistics() || page.TotalLowerKeyCount() == expectedCount;
}

bool VerifyIndex(TKarteiCursor& cursor, int indexPos, int expectedCount) {
    try {
        TKarteiPageWalk walk(cursor, indexPos);
        const TKarteiHeld<TKarteiPage> root = walk.Tree().GetRootPage();
        if (!root) return expectedCount == 0;
        return VerifyIndexPage(cursor, cursor.Keys(indexPos), walk, *root, expectedCount, 1);
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

// Checks the links in both directions from `page` to the last page of its level, and counts the
// keys.
static bool IsLevelLinked(TKarteiIndexTree& tree, TKarteiHeld<TKarteiPage> page, int& keyCount) {
    if (page->LeftNumber() != 0) return false;
    for (keyCount = page->NumberOfKeys(); page->RightNumber() != 0;) {
        TKarteiHeld<TKarteiPage> right = tree.GetPage(page->RightNumber());
        if (right->LeftNumber() != page->Number() || right->IsLeaf() != page->IsLeaf())
            return false;
        keyCount += right->NumberOfKeys();
        page = std::move(right);
    }
    return true;
}

bool VerifyIndexAndPageLinks(TKarteiCursor& cursor, int indexPos, int keyCount) {
    if (!VerifyIndex(cursor, indexPos, keyCount)) return false; // rejects circles, so the loop ends
    try {
        TKarteiIndexTree tree = cursor.Tree(indexPos);
        int count = 0;
        for (TKarteiHeld<TKarteiPage> page = tree.GetRootPage(); page;) {
            TKarteiHeld<TKarteiPage> below =
                page->IsLeaf() ? nullptr : tree.GetPage(page->GetRecordNumber(1));
            if (!IsLevelLinked(tree, std::move(page), count)) return false;
            page = std::move(below);
        }
        return count == keyCount; // the last count is that of the leaves
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

bool IsFreePageListValid(TKarteiIndexFile& file) {
    const int used = file.IOBlocksUsed();
    int number = file.GetNextFreePageNumber();
    if (number == used + 1) return true; // no free pages
    try {
        for (int count = 0; number != 0; count++) {
            if (number < 1 || number > used || count == used) return false;
            const TKarteiHeld<TKarteiPage> page(file.GetPage(nullptr, PrimaryIndexPos, number));
            if (page->NumberOfKeys() > 0 || page->PageType() == ptTextSettings) return false;
            number = page->RightNumber();
        }
        return true;
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

} // namespace kartei
