// Whole indexes: adding, building and deleting them.

#include "engine/cursor/Cursor.h"

#include "engine/cursor/IndexBuilder.h"
#include "engine/cursor/KeySorter.h"
#include "engine/cursor/PageWalk.h"
#include "engine/cursor/TableStructure.h"
#include "engine/session/EngineManager.h"
#include "engine/session/Progress.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

static std::string NameOfIndex(const TKarteiIndexDefinition& index) {
    // An index without a name appears as "Primary" in messages and in the question to OnDataLost.
    return index.IndexName.Empty() ? "Primary" : index.IndexName.Str();
}

void TKarteiCursor::RaiseKeyViolation(int indexPos) const {
    RaiseForIndex(*this, KARTEI_KEYVIOL, NameOfIndex(GetIndexDefinition(indexPos)));
}

void TKarteiCursor::SetIndexDefinition(int indexPos, const TKarteiIndexDefinition& definition) {
    Index().SetIndexDefinition(indexPos, definition);
    // Key layouts depend on the definitions, so those in use are reset after each change.
    ResetIndexKeys();
}

void TKarteiCursor::UpdateIndexDefinition(int indexPos, const TKarteiIndexDefinition& definition) {
    Index().UpdateIndexDefinition(indexPos, definition);
    ResetIndexKeys();
}

// Adding indexes

TKarteiIndexDefinition
TKarteiCursor::VerifyAndCompleteIndex(const TKarteiIndexDefinition& definition, bool isPrimary) {
    if (!isPrimary && TrimText(definition.IndexName).empty())
        RaiseForIndex(*this, KARTEI_INDEXNAMEREQUIRED, definition.IndexName);
    // The checks work on a whole table definition, so one is put together from the page size, the
    // stored fields and this index.
    TKarteiTableDefinition table;
    table.IndexPageSize = IndexPageSize();
    for (int i = 1; i <= PhysicalFieldCount(); i++)
        table.Fields.push_back(GetPhysicalFieldDefinitionByPos(i));
    if (isPrimary)
        table.PrimaryIndex = definition;
    else
        table.SecondaryIndexes = {definition};
    VerifyIndexDefinitions(*this, table);
    // Returned from the table and not from the argument, so that what the checks have filled in
    // isn't lost.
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
    int indexPos = PrimaryIndexPos;
    std::vector<int> duplicates;
    const auto add = [&] {
        const TKarteiIndexDefinition verified = VerifyAndCompleteIndex(definition, isPrimary);
        // An automatic primary index is about to be replaced. Its pages are freed first, while its
        // root can still be found.
        if (isPrimary && AutoPrimaryIndex()) FreeIndexPages(PrimaryIndexPos);
        isPrimary ? Index().AddPrimaryIndex(verified) : Index().AddSecondaryIndex(verified);
        ResetIndexKeys();
        // The position of a new secondary index is known only after it has been added, since it
        // goes to the end.
        if (!isPrimary) indexPos = IndexCount();
        duplicates = BuildIndexAndFindDuplicates(indexPos, suppressKeyViolation);
    };
    ChangeIndexes(IndexPos(), add, [&] { DeleteDuplicateRecords(indexPos, duplicates); });
}

// Runs `change`, writes the index file, and runs `afterChange`. Restores the file if `change` or
// writing fails.
template <class TChange, class TAfterChange>
void TKarteiCursor::ChangeIndexes(int indexPosToSelect, TChange change, TAfterChange afterChange) {
    CheckTransaction();
    CheckExclusive();
    CheckNotReadOnly();
    PrivateCopy = {}; // its indexes are out of date
    // Runs last, also after an error: `finish` is in the inner block, so the index file is
    // restored or kept before the cursor selects an index from it.
    TKarteiScopeGuard reset([&] { ResetToIndex(indexPosToSelect); });
    FTableManager->InternalBackupIndex(FDatabaseManager);
    {
        bool keepChange = false;
        TKarteiScopeGuard finish([&] { // errors are ignored: a leftover backup does no harm
            FTableManager->InternalRestoreIndex(FDatabaseManager, keepChange, true);
            if (!keepChange) ResetIndexKeys();
        });
        change();
        FlushBuffers(true, false, true, true, false);
        // Set before afterChange, so an error there no longer restores the backup. That is why
        // DeleteDuplicateRecords drops the new index itself if it fails.
        keepChange = true;
        afterChange();
    }
    reset.Run();
}

void TKarteiCursor::ResetToIndex(int indexPos) {
    ClearRange();
    SelectIndexPos(indexPos);
    // The range belonged to the former index, so it is cleared before the change. Filters are
    // refreshed with the new index selected, and then the cursor goes to the start.
    RefreshRangeAndFilters();
    SetToBegin();
}

std::vector<int> TKarteiCursor::BuildIndexAndFindDuplicates(int indexPos,
                                                            bool suppressKeyViolation) {
    const TKarteiIndexKeys& keys = Keys(indexPos);
    TKarteiProgress progress(Session(), OnProgress);
    TKarteiKeySorter sorter(*FTableManager, keys);
    const int recordsUsed = PhysicalRecordsUsed();
    for (int number = 1; number <= recordsUsed; number++) {
        const TKarteiHeld<TKarteiRecord> record = GetTableRecord(number, dirForward);
        if (record->Status() != rsDeleted) sorter.Add(record->Buffer(), number);
        // Reading is the first half of the progress, adding keys the second. With 1000 records,
        // record 500 is reported as 500 of 2000.
        progress.Reached(number, 2LL * recordsUsed);
    }

    // In a damaged table, records with equal IDs all get keys, so that they can still be found.
    const bool isUnique = keys.KeyUnique() && !(indexPos == PrimaryIndexPos && AutoPrimaryIndex());
    std::vector<int> duplicates;
    TKarteiIndexBuilder builder(Index(), keys);
    TKarteiKey lastKey;
    std::int64_t done = 0;
    // Equal keys come one after the other, so comparing with the last key finds the duplicates.
    // The first record with a key gets into the index, the others into the list. Before the first
    // key, `done` is 0 and lastKey isn't looked at.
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
    // Comes before ChangeIndexes writes the index file. If the loss is rejected, the exception
    // leads to the backup and no record has been deleted.
    if (!suppressKeyViolation) ConfirmDuplicateRemoval(indexPos, duplicates.size());
    progress.Finish();
    return duplicates;
}

// Asks OnDataLost about each record that must be removed. Throws if this handler is missing or
// rejects the loss.
void TKarteiCursor::ConfirmDuplicateRemoval(int indexPos, std::size_t count) {
    // Once the handler sets stopAsking, the remaining records count as agreed, unless the same
    // call has also rejected the loss.
    bool stopAsking = false;
    for (std::size_t i = 0; i < count && !stopAsking; i++) {
        bool proceed = OnDataLost != nullptr;
        if (proceed)
            OnDataLost(dlKeyViolation, NameOfIndex(GetIndexDefinition(indexPos)), proceed,
                       stopAsking);
        if (!proceed) RaiseKeyViolation(indexPos);
    }
}

// Deletes the records that a new unique index has left out. If that fails, deletes the incomplete
// index.
void TKarteiCursor::DeleteDuplicateRecords(int indexPos, const std::vector<int>& recordNumbers) {
    if (recordNumbers.empty()) return;
    TKarteiScopeGuard dropIndex([&] { DeleteIndexByPos(indexPos, true, true); });
    for (const int number : recordNumbers) {
        const TKarteiHeld<TKarteiRecord> record = GetTableRecord(number);
        TKarteiKey key;
        int laterIndexPos = indexPos + 1;
        // Puts back the keys already removed from later indexes if a record can't be deleted. With
        // indexPos 1 and a failure at index 3, the counter goes back to 2, restores that key, and
        // stops at 1.
        TKarteiScopeGuard restoreKeys([&] {
            while (--laterIndexPos > indexPos) {
                Keys(laterIndexPos).GetKeyValues(record->Buffer(), key);
                Tree(laterIndexPos).AddKey(key, number);
            }
        });
        // RemoveRecordAndKeys only deletes the keys in the indexes before `indexPos`, so delete the
        // keys in the later indexes here.
        for (; laterIndexPos <= IndexCount(); laterIndexPos++) {
            Keys(laterIndexPos).GetKeyValues(record->Buffer(), key);
            Tree(laterIndexPos).RemoveKey(key);
        }
        // The new index at indexPos has no key for this record, so it is left out of both steps.
        RemoveRecordAndKeys(*record, indexPos);
        restoreKeys.Dismiss();
    }
    FlushBuffers(false, false, true, true, BlobFieldCount() > 0);
    // Dismissed only after the flush, so a failed write also drops the index.
    dropIndex.Dismiss();
}

// Deleting indexes

// In a damaged index, pages that can't be reached stay unused until all indexes are rebuilt.
void TKarteiCursor::FreeIndexPages(int indexPos) {
    std::vector<int> pages;
    try {
        TKarteiPageWalk walk(*this, indexPos);
        // Page numbers are collected before a page is freed, since the walk needs the links that
        // freeing could destroy.
        walk.Run([&](const TKarteiPage& page) { pages.push_back(page.Number()); });
        // The root is reset first, so that the index no longer leads to pages that are in the free
        // list.
        Index().SetRootPageNumber(indexPos, 0);
        for (const int page : pages) walk.Tree().AddToFreePages(*walk.Tree().GetPage(page));
    } catch (const EKarteiEngineError&) {
        Index().SetRootPageNumber(indexPos, 0);
    }
}

void TKarteiCursor::DeleteIndexByPos(int indexPos, bool addPrimaryIfNeeded,
                                     bool adjustIndexDefinitions) {
    const bool isPrimary = indexPos == PrimaryIndexPos;
    // An automatic primary index can't be deleted, so the call does nothing.
    if (isPrimary && AutoPrimaryIndex()) return;
    int activePos = FIndexPos;
    // The cursor leaves the index before its pages go, since the index to be deleted may be the
    // active one.
    SelectIndexPos(NaturalOrderPos);
    FreeIndexPages(indexPos);
    Index().DeleteIndex(indexPos, adjustIndexDefinitions);
    ResetIndexKeys();

    if (activePos == indexPos) activePos = PrimaryIndexPos;
    // Secondary indexes behind a deleted one move up by one: if index 3 is active and index 1 is
    // deleted, 2 is selected. Deleting the primary index moves none of them.
    if (adjustIndexDefinitions && activePos > indexPos && activePos <= MaxSecondaryIndexCount)
        activePos -= isPrimary ? 0 : 1;
    SelectIndexPos(activePos);
    // Builds the index at the primary position from the records, since deleting the former one has
    // left it without keys.
    if (isPrimary && addPrimaryIfNeeded) BuildIndexAndFindDuplicates(PrimaryIndexPos, true);
}

void TKarteiCursor::DeleteIndex(std::string_view deleteIndexName) {
    const auto deleteNamed = [&] {
        for (int indexPos = 0; indexPos <= IndexCount(); indexPos++)
            if (SameName(GetIndexDefinition(indexPos).IndexName, deleteIndexName))
                return DeleteIndexByPos(indexPos, true, true);
        RaiseForIndex(*this, KARTEI_INVALIDINDEXNAME, deleteIndexName);
    };
    ChangeIndexes(PrimaryIndexPos, deleteNamed, [] {});
}

void TKarteiCursor::DeleteAllIndexes() {
    const auto deleteAll = [&] {
        // Goes from the last index to the first, so that a deletion doesn't shift the ones still
        // to come.
        for (int indexPos = IndexCount(); indexPos >= 0; indexPos--)
            DeleteIndexByPos(indexPos, true, true);
    };
    ChangeIndexes(PrimaryIndexPos, deleteAll, [] {});
}

} // namespace kartei
