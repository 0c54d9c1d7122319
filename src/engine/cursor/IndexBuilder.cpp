#include "engine/cursor/IndexBuilder.h"

#include <algorithm>

namespace kartei {

// A tenth of each page stays free, so that the first changes don't split them all.
bool TKarteiIndexBuilder::IsFullEnough(const TKarteiPage& page) const {
    if (page.CompressedSize() > 0) {
        const int longestEntry = page.KeySize() + 6;
        return page.CompressedSize() > FFile.BufferSize() * 9 / 10 ||
               page.CompressedSize() + longestEntry > FFile.BufferSize();
    }
    return page.NumberOfKeys() >= std::max(2, page.MaximumKeys() * 9 / 10);
}

void TKarteiIndexBuilder::AddEntry(std::size_t level, const std::uint8_t* key, int pointer,
                                   int lowerKeyCount) {
    if (level == FPages.size()) FPages.emplace_back();
    if (!FPages[level] || IsFullEnough(*FPages[level])) {
        TKarteiHeld<TKarteiPage> page = FTree.AllocatePage();
        page->SetPageType(level == 0 ? ptLeaf : ptInner);
        if (FPages[level]) {
            page->SetLeftNumber(FPages[level]->Number());
            FPages[level]->SetRightNumber(page->Number());
            ClosePage(level);
        }
        FPages[level] = std::move(page);
    }
    TKarteiPage& page = *FPages[level];
    int entry = page.NumberOfKeys();
    page.InsertKey(key, entry);
    page.SetRecordNumber(entry, pointer);
    page.SetLowerKeyCount(entry, lowerKeyCount);
    page.AdjustCompression(entry, true);
}

// Adds an entry for the finished page to its parent, with the final number of keys.
void TKarteiIndexBuilder::ClosePage(std::size_t level) {
    const TKarteiHeld<TKarteiPage> page = std::move(FPages[level]);
    AddEntry(level + 1, page->GetKey(1), page->Number(), page->TotalLowerKeyCount());
}

void TKarteiIndexBuilder::Finish() {
    for (std::size_t level = 0; level + 1 < FPages.size(); level++) ClosePage(level);
    if (FPages.empty()) return;
    TKarteiPage& root = *FPages.back();
    root.SetPageType(root.IsLeaf() ? ptRootLeaf : ptRoot);
    FFile.SetRootPageNumber(FKeys.IndexPos(), root.Number());
    FPages.clear();
}

} // namespace kartei
