#include "engine/cursor/IndexTree.h"

#include "engine/support/ScopeGuard.h"

#include <algorithm>
#include <utility>

namespace kartei {

// A tree with more levels is damaged: its pages form a circle.
static const std::size_t MaxLevels = 64;

// Pages

TKarteiHeld<TKarteiPage> TKarteiIndexTree::GetPage(int pageNumber) {
    if (pageNumber < 1 || pageNumber > FFile.IOBlocksUsed()) FFile.RaiseCorruptError();
    TKarteiHeld<TKarteiPage> page(FFile.GetPage(FReader, FKeys.IndexPos(), pageNumber));
    if (!page) throw TKarteiRestart();
    if (page->NumberOfKeys() == 0) FFile.RaiseCorruptError();
    return page;
}

TKarteiHeld<TKarteiPage> TKarteiIndexTree::GetRootPage() {
    const int number = FFile.GetRootPageNumber(FKeys.IndexPos());
    if (number == 0) return nullptr;
    TKarteiHeld<TKarteiPage> root = GetPage(number);
    if (root->PageType() != ptRoot && root->PageType() != ptRootLeaf) FFile.RaiseCorruptError();
    return root;
}

void TKarteiIndexTree::SetRoot(const TKarteiPage* page) {
    FFile.SetRootPageNumber(FKeys.IndexPos(), page ? page->Number() : 0);
}

// Returns null at the end of the chain. Throws if the neighbour doesn't link back: the chain could
// be endless.
TKarteiHeld<TKarteiPage> TKarteiIndexTree::GetNeighbour(const TKarteiPage& page,
                                                        TKarteiDirection direction) {
    const bool forward = direction == dirForward;
    const int number = forward ? page.RightNumber() : page.LeftNumber();
    if (number == 0) return nullptr;
    TKarteiHeld<TKarteiPage> neighbour = GetPage(number);
    const int back = forward ? neighbour->LeftNumber() : neighbour->RightNumber();
    if (back != page.Number() || neighbour->IsLeaf() != page.IsLeaf()) FFile.RaiseCorruptError();
    return neighbour;
}

TKarteiHeld<TKarteiPage> TKarteiIndexTree::AllocatePage() {
    const int number = FFile.GetNextFreePageNumber();
    TKarteiHeld<TKarteiPage> page(FFile.GetPage(nullptr, FKeys.IndexPos(), number));
    if (page->NumberOfKeys() > 0) FFile.RaiseCorruptError(); // the page belongs to a tree
    FFile.SetNextFreePageNumber(page->RightNumber());
    page->Initialize(static_cast<std::uint8_t>(FKeys.IndexPos()));
    page->SetIsDirty(true);
    return page;
}

void TKarteiIndexTree::AddToFreePages(TKarteiPage& page) {
    const int next = FFile.GetNextFreePageNumber();
    page.SetNumberOfKeys(0);
    page.SetRightNumber(next > FFile.IOBlocksUsed() ? 0 : next);
    FFile.SetNextFreePageNumber(page.Number());
}

// Searching

// Returns the first entry that isn't below the key, or NumberOfKeys() + 1.
int TKarteiIndexTree::FirstEntryNotBelow(const TKarteiPage& page, const std::uint8_t* key,
                                         int length) const {
    int low = 1;
    for (int high = page.NumberOfKeys() + 1; low < high;) {
        const int middle = (low + high) / 2;
        if (FKeys.CompareKeys(page.GetKey(middle), key, length) < 0)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

int TKarteiIndexTree::FirstEntryAbove(const TKarteiPage& page, const std::uint8_t* key,
                                      int length) const {
    int low = 1;
    for (int high = page.NumberOfKeys() + 1; low < high;) {
        const int middle = (low + high) / 2;
        if (FKeys.CompareKeys(page.GetKey(middle), key, length) <= 0)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

// `choose` returns the entry to follow in each page. In the leaf it may also return a place before
// the first or behind the last entry, which the caller must handle.
template <class TChoose>
TKarteiIndexPlace TKarteiIndexTree::Descend(TChoose choose) {
    TKarteiIndexPlace place{GetRootPage()};
    if (!place) return place;
    for (std::size_t level = 1; !place.Page->IsLeaf(); level++) {
        if (level > MaxLevels) FFile.RaiseCorruptError();
        const int entry = choose(*place.Page);
        place.SequenceNumber += place.Page->GetPageKeyCount(entry);
        place.Page = GetPage(place.Page->GetRecordNumber(entry));
    }
    place.KeyCounter = choose(*place.Page);
    place.SequenceNumber += place.KeyCounter;
    return place;
}

TKarteiIndexPlace TKarteiIndexTree::First() {
    return Descend([](const TKarteiPage&) { return 1; });
}

TKarteiIndexPlace TKarteiIndexTree::Last() {
    return Descend([](const TKarteiPage& page) { return page.NumberOfKeys(); });
}

TKarteiIndexPlace TKarteiIndexTree::FirstNotBelow(const std::uint8_t* key, int length) {
    const bool wholeKey = length == FKeys.KeySize(); // then at most one key matches
    TKarteiIndexPlace place = Descend([&](const TKarteiPage& page) {
        if (page.IsLeaf()) return FirstEntryNotBelow(page, key, length);
        const int nextEntry =
            wholeKey ? FirstEntryAbove(page, key, length) : FirstEntryNotBelow(page, key, length);
        return std::max(1, nextEntry - 1);
    });
    if (!place || place.KeyCounter <= place.Page->NumberOfKeys()) return place;
    place.KeyCounter--;
    place.SequenceNumber--;
    if (!Next(place)) place.Page.reset();
    return place;
}

TKarteiIndexPlace TKarteiIndexTree::LastNotAbove(const std::uint8_t* key, int length) {
    TKarteiIndexPlace place = Descend([&](const TKarteiPage& page) {
        return std::max(page.IsLeaf() ? 0 : 1, FirstEntryAbove(page, key, length) - 1);
    });
    if (place && place.KeyCounter == 0) place.Page.reset();
    return place;
}

TKarteiIndexPlace TKarteiIndexTree::Find(const std::uint8_t* key) {
    TKarteiIndexPlace place = LastNotAbove(key);
    if (place && FKeys.CompareKeys(place.Key(), key) != 0) place.Page.reset();
    return place;
}

TKarteiIndexPlace TKarteiIndexTree::FindBySequenceNumber(int sequenceNumber) {
    if (sequenceNumber < 1) return {};
    int remaining = sequenceNumber;
    TKarteiIndexPlace place;
    if (FKeys.Definition().NoKeyStatistics) {
        place = First();
        while (place && remaining > place.Page->NumberOfKeys()) {
            remaining -= place.Page->NumberOfKeys();
            place.Page = GetNeighbour(*place.Page, dirForward);
        }
        place.KeyCounter = remaining;
        return place;
    }
    place = Descend([&](const TKarteiPage& page) {
        if (page.IsLeaf()) return remaining;
        int entry = 1;
        for (; entry < page.NumberOfKeys(); entry++) {
            const int below = page.GetLowerKeyCount(entry);
            if (remaining <= below) break;
            remaining -= below;
        }
        return entry;
    });
    if (place && place.KeyCounter > place.Page->NumberOfKeys()) place.Page.reset();
    return place;
}

int TKarteiIndexTree::KeyCount() {
    const TKarteiHeld<TKarteiPage> root = GetRootPage();
    return root ? root->TotalLowerKeyCount() : 0;
}

int TKarteiIndexTree::CountSequenceNumber(const TKarteiIndexPlace& place) {
    if (!FKeys.Definition().NoKeyStatistics) return place.SequenceNumber;
    int number = place.KeyCounter;
    TKarteiHeld<TKarteiPage> page = GetNeighbour(*place.Page, dirBackward);
    while (page) {
        number += page->NumberOfKeys();
        page = GetNeighbour(*page, dirBackward);
    }
    return number;
}

bool TKarteiIndexTree::Next(TKarteiIndexPlace& place) {
    if (place.KeyCounter < place.Page->NumberOfKeys()) {
        place.KeyCounter++;
    } else {
        TKarteiHeld<TKarteiPage> page = GetNeighbour(*place.Page, dirForward);
        if (!page) return false;
        place.Page = std::move(page);
        place.KeyCounter = 1;
    }
    place.SequenceNumber++;
    return true;
}

bool TKarteiIndexTree::Prior(TKarteiIndexPlace& place) {
    if (place.KeyCounter > 1) {
        place.KeyCounter--;
    } else {
        TKarteiHeld<TKarteiPage> page = GetNeighbour(*place.Page, dirBackward);
        if (!page) return false;
        place.Page = std::move(page);
        place.KeyCounter = place.Page->NumberOfKeys();
    }
    place.SequenceNumber--;
    return true;
}

// Changing the tree. All pages are read before the first one is changed, since reading can fail.

TKarteiIndexTree::TPath TKarteiIndexTree::PathTo(const std::uint8_t* key) {
    TPath path;
    path.reserve(4);
    TKarteiHeld<TKarteiPage> page = GetRootPage();
    while (page) {
        if (path.size() == MaxLevels) FFile.RaiseCorruptError();
        TLevel& level = path.emplace_back();
        level.Entry = FirstEntryAbove(*page, key, FKeys.KeySize()) - 1;
        level.Page = std::move(page);
        if (level.Page->IsLeaf()) break;
        level.Entry = std::max(1, level.Entry);
        page = GetPage(level.Page->GetRecordNumber(level.Entry));
    }
    return path;
}

void TKarteiIndexTree::AdjustKeyCounts(TPath& path, int difference) {
    for (TLevel& level : path)
        level.Page->SetLowerKeyCount(level.Entry,
                                     level.Page->GetLowerKeyCount(level.Entry) + difference);
}

// Each entry of an inner page repeats the first key of the page below it.
void TKarteiIndexTree::UpdateParentKey(TPath& path, int level) {
    for (; level > 0 && path[level].Entry == 1; level--)
        path[level - 1].Page->UpdateKey(path[level].Page->GetKey(1), path[level - 1].Entry);
}

void TKarteiIndexTree::InsertLeafKey(TKarteiPage& leaf, int& entry, const std::uint8_t* key,
                                     int recordNumber) {
    leaf.InsertKey(key, entry);
    leaf.SetRecordNumber(entry, recordNumber);
    leaf.AdjustCompression(entry, true);
}

void TKarteiIndexTree::AddKey(const std::uint8_t* key, int recordNumber) {
    TPath path = PathTo(key);
    if (path.empty()) {
        const TKarteiHeld<TKarteiPage> root = AllocatePage();
        root->SetPageType(ptRootLeaf);
        int entry = 0;
        InsertLeafKey(*root, entry, key, recordNumber);
        return SetRoot(root.get());
    }

    TLevel& leaf = path.back();
    if (leaf.Entry > 0 && FKeys.CompareKeys(leaf.Page->GetKey(leaf.Entry), key) == 0)
        FFile.RaiseCorruptError();
    InsertLeafKey(*leaf.Page, leaf.Entry, key, recordNumber);
    if (!leaf.Page->PageDataOverflowed()) {
        AdjustKeyCounts(path, 1);
        return UpdateParentKey(path, int(path.size()) - 1);
    }
    TKarteiHeld<TKarteiPage> newRoot;
    TKarteiScopeGuard removeAgain([&] {
        leaf.Page->AdjustCompression(leaf.Entry, false);
        leaf.Page->DeleteKey(leaf.Entry);
        DiscardNewPages(path);
    });
    AllocatePagesForSplit(path, newRoot);
    removeAgain.Dismiss();
    AdjustKeyCounts(path, 1);
    UpdateParentKey(path, int(path.size()) - 1);
    SplitPages(path, newRoot.get());
}

// Allocates a new page for the leaf and for each full page above it, and a new root if the root is
// full too.
void TKarteiIndexTree::AllocatePagesForSplit(TPath& path, TKarteiHeld<TKarteiPage>& newRoot) {
    for (auto level = path.rbegin(); level != path.rend(); ++level) {
        const bool isFull = level->Page->NumberOfKeys() >= level->Page->MaximumKeys();
        if (level != path.rbegin() && !isFull) return;
        level->Right = GetNeighbour(*level->Page, dirForward);
        level->New = AllocatePage();
    }
    newRoot = AllocatePage();
}

void TKarteiIndexTree::DiscardNewPages(TPath& path) {
    for (TLevel& level : path)
        if (level.New) AddToFreePages(*level.New);
}

void TKarteiIndexTree::SplitPages(TPath& path, TKarteiPage* newRoot) {
    for (int level = int(path.size()) - 1; level >= 0 && path[level].New; level--) {
        TKarteiPage& page = *path[level].Page;
        TKarteiPage& added = *path[level].New;
        const TKarteiPageType type = page.IsLeaf() ? ptLeaf : ptInner;
        page.SetPageType(type);
        added.SetPageType(type);
        TKarteiPage* const right = path[level].Right.get();
        // If keys are added in ascending order, only the last entry moves, so that pages stay full.
        const bool isAppended = page.IsLeaf() && !right && path[level].Entry == page.NumberOfKeys();
        DividePage(page, isAppended ? 1 : page.NumberOfKeys() / 2, added);

        added.SetLeftNumber(page.Number());
        added.SetRightNumber(page.RightNumber());
        page.SetRightNumber(added.Number());
        if (right) right->SetLeftNumber(added.Number());

        if (level == 0) {
            newRoot->SetPageType(ptRoot);
            InsertPageEntry(*newRoot, 0, page);
            InsertPageEntry(*newRoot, 1, added);
            SetRoot(newRoot);
        } else {
            TLevel& parent = path[level - 1];
            parent.Page->SetLowerKeyCount(parent.Entry, page.TotalLowerKeyCount());
            InsertPageEntry(*parent.Page, parent.Entry, added);
        }
    }
}

// Moves the last `moved` entries to the page `added`. Since compressed keys differ in size, one of
// the pages may still be too full: then moves more entries.
void TKarteiIndexTree::DividePage(TKarteiPage& page, int moved, TKarteiPage& added) {
    MoveEntries(page, page.NumberOfKeys() - moved + 1, moved, added, 0);
    while (page.PageDataOverflowed() && page.NumberOfKeys() > 1)
        MoveEntries(page, page.NumberOfKeys(), 1, added, 0);
    while (added.PageDataOverflowed() && added.NumberOfKeys() > 1)
        MoveEntries(added, 1, 1, page, page.NumberOfKeys());
    if (page.PageDataOverflowed()) FFile.RaiseCorruptError();
}

void TKarteiIndexTree::MoveEntries(TKarteiPage& from, int first, int count, TKarteiPage& to,
                                   int after) {
    to.InsertEntries(from, first, count, after);
    from.DeleteEntries(first, count);
}

void TKarteiIndexTree::InsertPageEntry(TKarteiPage& parent, int after, const TKarteiPage& child) {
    int entry = after;
    parent.InsertKey(child.GetKey(1), entry);
    parent.SetRecordNumber(entry, child.Number());
    parent.SetLowerKeyCount(entry, child.TotalLowerKeyCount());
}

void TKarteiIndexTree::RemoveKey(const std::uint8_t* key) {
    TPath path = PathTo(key);
    if (path.empty() || path.back().Entry == 0 ||
        FKeys.CompareKeys(path.back().Page->GetKey(path.back().Entry), key) != 0)
        FFile.RaiseCorruptError();
    GetNeighboursForRemoval(path);
    TLevel& leaf = path.back();
    const int entry = leaf.Entry;
    const int recordNumber = leaf.Page->GetRecordNumber(entry);
    leaf.Page->AdjustCompression(entry, false);
    leaf.Page->DeleteKey(leaf.Entry);

    // The next key was stored without the bytes it shared with the removed key. Stored in full, it
    // may no longer fit into the page, which is then split.
    TKarteiHeld<TKarteiPage> newRoot;
    if (leaf.Page->PageDataOverflowed()) {
        TKarteiScopeGuard addAgain([&] {
            leaf.Entry = entry - 1;
            InsertLeafKey(*leaf.Page, leaf.Entry, key, recordNumber);
            DiscardNewPages(path);
        });
        AllocatePagesForSplit(path, newRoot);
        addAgain.Dismiss();
    }
    AdjustKeyCounts(path, -1);
    RebalanceAfterRemoval(path, int(path.size()) - 1);
    if (leaf.New)
        SplitPages(path, newRoot.get());
    else
        RemoveNeedlessRoot(path);
}

static bool BecomesTooSmall(const TKarteiPage& page, int remainingKeys) {
    return page.IsLeaf() ? remainingKeys == 0 : remainingKeys < std::max(1, page.MaximumKeys() / 2);
}

void TKarteiIndexTree::GetNeighboursForRemoval(TPath& path) {
    for (int i = int(path.size()) - 1; i > 0; i--) {
        TLevel& level = path[i];
        if (!BecomesTooSmall(*level.Page, level.Page->NumberOfKeys() - 1)) return;
        level.Left = GetNeighbour(*level.Page, dirBackward);
        level.Right = GetNeighbour(*level.Page, dirForward);
    }
}

void TKarteiIndexTree::RemoveEntry(TPath& path, int level) {
    path[level].Page->DeleteKey(path[level].Entry);
    RebalanceAfterRemoval(path, level);
}

void TKarteiIndexTree::RebalanceAfterRemoval(TPath& path, int level) {
    TKarteiPage& page = *path[level].Page;
    if (page.NumberOfKeys() == 0) return RemovePage(path, level);
    UpdateParentKey(path, level);
    if (level > 0 && !page.IsLeaf() && BecomesTooSmall(page, page.NumberOfKeys()))
        MergeOrBalancePage(path, level);
}

void TKarteiIndexTree::RemovePage(TPath& path, int level) {
    TLevel& emptied = path[level];
    if (emptied.Left) emptied.Left->SetRightNumber(emptied.Page->RightNumber());
    if (emptied.Right) emptied.Right->SetLeftNumber(emptied.Page->LeftNumber());
    AddToFreePages(*emptied.Page);
    if (level == 0)
        SetRoot(nullptr);
    else
        RemoveEntry(path, level - 1);
}

// An inner page that is less than half full moves its entries to a neighbour under the same parent.
// If they don't fit there, the two pages share all entries equally.
void TKarteiIndexTree::MergeOrBalancePage(TPath& path, int level) {
    TKarteiPage& page = *path[level].Page;
    TKarteiPage& parent = *path[level - 1].Page;
    const int entry = path[level - 1].Entry;
    if (parent.NumberOfKeys() == 1) return;
    const bool toLeft = entry > 1;
    const int otherEntry = toLeft ? entry - 1 : entry + 1;
    TKarteiPage* const other = (toLeft ? path[level].Left : path[level].Right).get();
    if (!other || other->Number() != parent.GetRecordNumber(otherEntry)) FFile.RaiseCorruptError();

    const int total = page.NumberOfKeys() + other->NumberOfKeys();
    const bool merge = total < page.MaximumKeys();
    if (merge) {
        MoveEntries(page, 1, page.NumberOfKeys(), *other, toLeft ? other->NumberOfKeys() : 0);
    } else {
        const int moved = other->NumberOfKeys() - total / 2;
        if (toLeft)
            MoveEntries(*other, other->NumberOfKeys() - moved + 1, moved, page, 0);
        else
            MoveEntries(*other, 1, moved, page, page.NumberOfKeys());
        parent.UpdateKey(page.GetKey(1), entry);
        parent.SetLowerKeyCount(entry, page.TotalLowerKeyCount());
    }
    parent.UpdateKey(other->GetKey(1), otherEntry);
    parent.SetLowerKeyCount(otherEntry, other->TotalLowerKeyCount());
    if (merge) RemovePage(path, level);
}

void TKarteiIndexTree::RemoveNeedlessRoot(TPath& path) {
    TKarteiPage& root = *path[0].Page;
    if (root.IsLeaf() || root.NumberOfKeys() != 1) return;
    const TLevel& below = path[1];
    for (const auto* page : {&below.Page, &below.Left, &below.Right}) {
        if (!*page || (*page)->Number() != root.GetRecordNumber(1)) continue;
        (*page)->SetPageType((*page)->IsLeaf() ? ptRootLeaf : ptRoot);
        SetRoot(page->get());
        return AddToFreePages(root);
    }
}

void TKarteiIndexTree::ReplaceKey(const std::uint8_t* oldKey, const std::uint8_t* newKey,
                                  int recordNumber) {
    RemoveKey(oldKey);
    TKarteiScopeGuard restoreOldKey([&] { AddKey(oldKey, recordNumber); });
    AddKey(newKey, recordNumber);
    restoreOldKey.Dismiss();
}

} // namespace kartei
