#include "engine/maintenance/IndexCheck.h"

#include <algorithm>
#include <utility>

namespace kartei {

int BlocksInFile(const TKarteiBufferedFile& file) {
    if (file.IOBlockSize() == 0) return 0;
    const std::int64_t count = (file.GetSize() - file.HeaderSize()) / file.IOBlockSize();
    return static_cast<int>(std::clamp<std::int64_t>(count, 0, INT32_MAX));
}

// From a page to the last one of its level. A page that doesn't lead back ends circles as well.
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

bool IsSoundIndex(TKarteiCursor& cursor, int indexPos, int keyCount) {
    if (!cursor.VerifyIndex(indexPos, keyCount)) return false; // a tree without circles
    try {
        TKarteiIndexTree tree = cursor.Tree(indexPos);
        int count = 0;
        for (TKarteiHeld<TKarteiPage> page = tree.GetRootPage(); page;) {
            TKarteiHeld<TKarteiPage> below =
                page->IsLeaf() ? nullptr : tree.GetPage(page->GetRecordNumber(1));
            if (!IsLevelLinked(tree, std::move(page), count)) return false;
            page = std::move(below);
        }
        return count == keyCount; // of the leaves
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

bool AreFreePagesFree(TKarteiIndexFile& file) {
    const int used = file.IOBlocksUsed();
    int number = file.GetNextFreePageNumber();
    if (number == used + 1) return true; // there are none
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
