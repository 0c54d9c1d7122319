// Whole indexes: adding, deleting, checking and measuring them.

#include "engine/cursor/Cursor.h"

#include "engine/cursor/IndexBuilder.h"
#include "engine/maintenance/KeySorter.h"
#include "engine/maintenance/Progress.h"
#include "engine/remote/client/RemoteCursor.h"
#include "engine/session/EngineManager.h"
#include "engine/support/Bitmap.h"
#include "engine/support/TextRoutines.h"

#include <algorithm>

namespace kartei {

static std::string NameOfIndex(const TKarteiIndexDefinition& index) {
    return index.IndexName.Empty() ? "Primary" : index.IndexName.Str();
}

[[noreturn]] static void RaiseForIndex(const TKarteiCursor& cursor, TKarteiErrorCode errorCode,
                                       std::string_view indexName) {
    RaiseError(errorCode, {.TableName = cursor.ProperTableName(),
                           .DatabaseName = cursor.ProperDatabaseName(),
                           .IndexName = std::string(indexName)});
}

void TKarteiCursor::RaiseKeyViolation(int indexPos) const {
    RaiseForIndex(*this, KARTEI_KEYVIOL, NameOfIndex(GetIndexDefinition(indexPos)));
}

void TKarteiCursor::SetIndexDefinition(int indexPos, const TKarteiIndexDefinition& definition) {
    Index().SetIndexDefinition(indexPos, definition);
    ReloadIndexes();
}

void TKarteiCursor::UpdateIndexDefinition(int indexPos, const TKarteiIndexDefinition& definition) {
    Index().UpdateIndexDefinition(indexPos, definition);
    ReloadIndexes();
}

// Walking through all pages of an index

namespace {

const int MaxLevels = 64;

// Damaged pages can lead in circles.
class TPageWalk {
public:
    TPageWalk(TKarteiCursor& cursor, int indexPos)
        : FFile(cursor.Index()), FTree(cursor.Tree(indexPos)), FSeen(cursor.PhysicalPagesUsed()) {}

    // Calls visit for each page, first a page and then those below it.
    template <class TVisit>
    void Run(TVisit visit) {
        if (const TKarteiHeld<TKarteiPage> root = FTree.GetRootPage()) Run(*root, visit, 1);
    }
    void MarkSeen(const TKarteiPage& page, int level) {
        if (level > MaxLevels || FSeen.BitSet(page.Number())) FFile.RaiseCorruptError();
        FSeen.SetBit(page.Number());
    }
    TKarteiIndexTree& Tree() { return FTree; }

private:
    template <class TVisit>
    void Run(const TKarteiPage& page, TVisit& visit, int level) {
        MarkSeen(page, level);
        visit(page);
        for (int i = 1; !page.IsLeaf() && i <= page.NumberOfKeys(); i++)
            Run(*FTree.GetPage(page.GetRecordNumber(i)), visit, level + 1);
    }

    TKarteiIndexFile& FFile;
    TKarteiIndexTree FTree;
    TKarteiBitmap FSeen;
};

} // namespace

// Adding

// The definition as it is stored, when it fits the table.
TKarteiIndexDefinition TKarteiCursor::VerifyNewIndex(const TKarteiIndexDefinition& definition,
                                                     bool isPrimary) {
    if (!isPrimary && TrimText(definition.IndexName).empty())
        RaiseForIndex(*this, KARTEI_INDEXNAMEREQUIRED, definition.IndexName);
    TKarteiTableDefinition table;
    table.IndexPageSize = IndexPageSize();
    for (int i = 1; i <= PhysicalFieldCount(); i++)
        table.Fields.push_back(GetPhysicalFieldDefinitionByPos(i));
    if (isPrimary)
        table.PrimaryIndex = definition;
    else
        table.SecondaryIndexes = {definition};
    VerifyIndexDefinitions(table);
    return isPrimary ? table.PrimaryIndex : table.SecondaryIndexes[0];
}

void TKarteiCursor::AddPrimaryIndex(const TKarteiIndexDefinition& definition,
                                    bool suppressKeyViolation) {
    AddIndex(definition, true, suppressKeyViolation);
}

void TKarteiCursor::AddSecondaryIndex(const TKarteiIndexDefinition& definition,
                                      bool suppressKeyViolation) {
    AddIndex(definition, false, suppressKeyViolation);
}

void TKarteiCursor::AddIndex(const TKarteiIndexDefinition& definition, bool isPrimary,
                             bool suppressKeyViolation) {
    if (FRemote) return FRemote->AddIndex(definition, isPrimary, suppressKeyViolation);
    int indexPos = PrimaryIndexPos;
    std::vector<int> duplicates;
    const auto add = [&] {
        const TKarteiIndexDefinition verified = VerifyNewIndex(definition, isPrimary);
        if (isPrimary && AutoPrimaryIndex()) FreeIndexPages(PrimaryIndexPos);
        isPrimary ? Index().AddPrimaryIndex(verified) : Index().AddSecondaryIndex(verified);
        ReloadIndexes();
        if (!isPrimary) indexPos = IndexCount();
        duplicates = BuildIndex(indexPos, suppressKeyViolation);
    };
    ChangeIndexes(IndexPos(), add, [&] { RemoveDuplicates(indexPos, duplicates); });
}

// Whatever fails in change or while it is written, the index file is then as it was.
template <class TChange, class TFollow>
void TKarteiCursor::ChangeIndexes(int indexPosToShow, TChange change, TFollow follow) {
    CheckTransaction();
    CheckExclusive();
    CheckNotReadOnly();
    FreeCachedUpdatesCursor(); // it has the indexes of before
    TKarteiScopeGuard show([&] { ShowByIndex(indexPosToShow); });
    FTableManager->InternalBackupIndex(FDatabaseManager);
    {
        bool keepChange = false;
        TKarteiScopeGuard finish([&] { // a copy that can't be deleted does no harm
            FTableManager->InternalRestoreIndex(FDatabaseManager, keepChange, true);
            if (!keepChange) ReloadIndexes();
        });
        change();
        FlushBuffers(true, false, true, true, false);
        keepChange = true;
        follow();
    }
    show.Run();
}

void TKarteiCursor::ShowByIndex(int indexPos) {
    ClearRange();
    SelectIndexPos(indexPos);
    RefreshRangeAndFilters();
    SetToBegin();
}

// The result is the records that have no key in the index, because others have the same.
std::vector<int> TKarteiCursor::BuildIndex(int indexPos, bool suppressKeyViolation) {
    const TKarteiIndexKeys& keys = Keys(indexPos);
    TKarteiProgress progress(Session(), OnProgress);
    TKarteiKeySorter sorter(*FTableManager, keys);
    const int recordsUsed = PhysicalRecordsUsed();
    for (int number = 1; number <= recordsUsed; number++) {
        const TKarteiHeld<TKarteiRecord> record = GetTableRecord(number, dirForward);
        if (record->Status() != rsDeleted) sorter.Add(record->Buffer(), number);
        progress.Reached(number, 2LL * recordsUsed);
    }

    // Record IDs are unique by themselves; in a damaged table every record must stay findable.
    const bool isUnique = keys.KeyUnique() && !(indexPos == PrimaryIndexPos && AutoPrimaryIndex());
    std::vector<int> duplicates;
    TKarteiIndexBuilder builder(Index(), keys);
    TKarteiKey lastKey;
    std::int64_t done = 0;
    sorter.Sort([&](const std::uint8_t* key, int recordNumber) {
        if (isUnique && done > 0 && keys.CompareKeys(key, lastKey) == 0)
            duplicates.push_back(recordNumber);
        else
            builder.AddKey(key, recordNumber);
        std::copy_n(key, keys.KeySize(), lastKey.Bytes);
        progress.Reached(sorter.Count() + done++, 2LL * sorter.Count());
    });
    builder.Finish();
    std::sort(duplicates.begin(), duplicates.end());
    if (!suppressKeyViolation) AskForDuplicates(indexPos, duplicates.size());
    progress.Finish();
    return duplicates;
}

// Records go only when somebody has agreed to it.
void TKarteiCursor::AskForDuplicates(int indexPos, std::size_t count) {
    bool stopAsking = false;
    for (std::size_t i = 0; i < count && !stopAsking; i++) {
        bool proceed = OnDataLost != nullptr;
        if (proceed)
            OnDataLost(dlKeyViolation, NameOfIndex(GetIndexDefinition(indexPos)), proceed,
                       stopAsking);
        if (!proceed) RaiseKeyViolation(indexPos);
    }
}

// Should one of them stay, the index isn't complete and has to go.
void TKarteiCursor::RemoveDuplicates(int indexPos, const std::vector<int>& recordNumbers) {
    if (recordNumbers.empty()) return;
    TKarteiScopeGuard dropIndex([&] { DeleteIndexByPos(indexPos, true, true); });
    for (const int number : recordNumbers) {
        const TKarteiHeld<TKarteiRecord> record = GetTableRecord(number);
        TKarteiKey key;
        int behind = indexPos + 1; // a new primary index stands before the others
        TKarteiScopeGuard takeBack([&] {
            while (--behind > indexPos) {
                Keys(behind).GetKeyValues(record->Buffer(), key);
                Tree(behind).AddKey(key, number);
            }
        });
        for (; behind <= IndexCount(); behind++) {
            Keys(behind).GetKeyValues(record->Buffer(), key);
            Tree(behind).RemoveKey(key);
        }
        RemoveRecordAndKeys(*record, indexPos);
        takeBack.Dismiss();
    }
    FlushBuffers(false, false, true, true, BlobFieldCount() > 0);
    dropIndex.Dismiss();
}

// Deleting

// An index can be deleted because it is damaged: pages that can't be reached stay unused until the
// indexes are made anew.
void TKarteiCursor::FreeIndexPages(int indexPos) {
    std::vector<int> pages;
    try {
        TPageWalk walk(*this, indexPos);
        walk.Run([&](const TKarteiPage& page) { pages.push_back(page.Number()); });
        Index().SetRootPageNumber(indexPos, 0);
        for (const int page : pages) walk.Tree().ReleasePage(*walk.Tree().GetPage(page));
    } catch (const EKarteiEngineError&) {
        Index().SetRootPageNumber(indexPos, 0);
    }
}

void TKarteiCursor::DeleteIndexByPos(int indexPos, bool addPrimaryIfNeeded,
                                     bool adjustIndexDefinitions) {
    const bool isPrimary = indexPos == PrimaryIndexPos;
    if (isPrimary && AutoPrimaryIndex()) return;
    int activePos = FIndexPos;
    SelectIndexPos(NaturalOrderPos);
    FreeIndexPages(indexPos);
    Index().DeleteIndex(indexPos, adjustIndexDefinitions);
    ReloadIndexes();

    if (activePos == indexPos) activePos = PrimaryIndexPos;
    if (adjustIndexDefinitions && activePos > indexPos && activePos <= MaxSecondaryIndexCount)
        activePos -= isPrimary ? 0 : 1;
    SelectIndexPos(activePos);
    if (isPrimary && addPrimaryIfNeeded) BuildIndex(PrimaryIndexPos, true);
}

void TKarteiCursor::DeleteIndex(std::string_view deleteIndexName) {
    if (FRemote) return FRemote->DeleteIndex(deleteIndexName);
    const auto deleteIt = [&] {
        for (int indexPos = 0; indexPos <= IndexCount(); indexPos++)
            if (SameName(GetIndexDefinition(indexPos).IndexName, deleteIndexName))
                return DeleteIndexByPos(indexPos, true, true);
        RaiseForIndex(*this, KARTEI_INVALIDINDEXNAME, deleteIndexName);
    };
    ChangeIndexes(PrimaryIndexPos, deleteIt, [] {});
}

void TKarteiCursor::DeleteAllIndexes() {
    if (FRemote) return FRemote->DeleteAllIndexes();
    const auto deleteAll = [&] {
        for (int indexPos = IndexCount(); indexPos >= 0; indexPos--)
            DeleteIndexByPos(indexPos, true, true);
    };
    ChangeIndexes(PrimaryIndexPos, deleteAll, [] {});
}

// Checking

// The last entry that isn't above the key; 0 when all are.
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

bool TKarteiCursor::VerifyKeyEntry(int indexPos, const std::uint8_t* key, int recordNumber) {
    const TKarteiIndexKeys& keys = Keys(indexPos);
    const auto isSame = [&](const std::uint8_t* a, const std::uint8_t* b) {
        return keys.CompareKeys(a, b) == 0;
    };
    try {
        TKarteiIndexTree tree = Tree(indexPos);
        TKarteiHeld<TKarteiPage> page = tree.GetRootPage();
        for (int level = 1; page && level <= MaxLevels; level++) {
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

// Each page below must begin with the key that stands for it here, and have as many keys.
static bool VerifyIndexPage(TKarteiCursor& cursor, const TKarteiIndexKeys& keys, TPageWalk& walk,
                            const TKarteiPage& page, int expectedCount, int level) {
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

bool TKarteiCursor::VerifyIndex(int indexPos, int expectedCount) {
    try {
        TPageWalk walk(*this, indexPos);
        const TKarteiHeld<TKarteiPage> root = walk.Tree().GetRootPage();
        if (!root) return expectedCount == 0;
        return VerifyIndexPage(*this, Keys(indexPos), walk, *root, expectedCount, 1);
    } catch (const EKarteiEngineError&) {
        return false;
    }
}

// Measuring and showing. The read lock keeps the pages as they are.

template <class TVisit>
void TKarteiCursor::ReadIndexPages(int indexPos, TVisit visit) {
    ReadLockTable();
    TKarteiScopeGuard unlock([&] { ReadUnlockTable(); });
    TPageWalk(*this, indexPos).Run(visit);
    unlock.Run();
}

static std::string DumpPage(const TKarteiPage& page) {
    static const char* const headings[] = {"Root Page # ", "Internal Page # ", "External Page # ",
                                           "Root/External Page # "};
    const std::string line = "\r\n";
    const std::string rule = line + std::string(30, '=');
    std::string text = line + line;
    if (page.PageType() <= ptRootLeaf)
        text += headings[page.PageType()] + std::to_string(page.Number());
    text += rule + line + "Key Count: " + std::to_string(page.NumberOfKeys());
    text += line + "Total Page Size: " + std::to_string(page.CompressedSize()) + rule + line;
    for (int i = 1; i <= page.NumberOfKeys(); i++) {
        const auto* key = reinterpret_cast<const char*>(page.GetKey(i));
        text.append(key, strnlen(key, page.KeySize())) += line + line;
        text += "Row/Page Pointer: " + std::to_string(page.GetRecordNumber(i)) + line + line;
    }
    return text;
}

std::string TKarteiCursor::DumpIndex(int indexPos) {
    std::string text;
    try {
        ReadIndexPages(indexPos, [&](const TKarteiPage& page) { text += DumpPage(page); });
    } catch (const EKarteiEngineError&) {
        // What can be read of a damaged index is what people look for.
    }
    return text;
}

TKarteiCursor::TIndexSpace TKarteiCursor::GetIndexSpaceStats(int indexPos) {
    TIndexSpace space;
    ReadIndexPages(indexPos, [&](const TKarteiPage& page) {
        const int count = page.NumberOfKeys();
        if (!page.IsLeaf()) {
            space.InternalCount++;
            space.InternalSpace += count * (page.KeySize() + 8);
            return;
        }
        space.ExternalCount++;
        space.KeyCount += count;
        space.ExternalSpace += page.KeyCompressionType() != icNone ? page.CompressedSize()
                                                                   : count * (page.KeySize() + 4);
    });
    return space;
}

TKarteiCursor::TIndexSpace TKarteiCursor::GetIndexFreeSpaceStats(int indexPos) {
    TIndexSpace space;
    ReadIndexPages(indexPos, [&](const TKarteiPage& page) {
        const int count = page.NumberOfKeys();
        if (!page.IsLeaf()) {
            space.InternalCount++;
            space.InternalSpace += IndexPageBufferSize() - count * (page.KeySize() + 8);
            return;
        }
        const bool isPacked = page.KeyCompressionType() != icNone && count > page.MaximumKeys();
        space.ExternalCount++;
        space.ExternalSpace += IndexPageBufferSize() -
                               (isPacked ? page.CompressedSize() : count * (page.KeySize() + 4));
    });
    return space;
}

} // namespace kartei
