// The range and the filters of a cursor, as sets of record numbers that every change updates.

#include "engine/cursor/Cursor.h"

#include "engine/session/EngineManager.h"
#include "engine/support/threads/TickCount.h"

#include <algorithm>
#include <cstring>
#include <utility>

namespace kartei {

// The range

void TKarteiCursor::ActivateRange(const std::uint8_t* beginKey, const std::uint8_t* endKey) {
    // Copies KeySize() bytes of each key, so the caller's buffers aren't needed afterwards. Sets
    // no bounds and no bitmap: those stay as they were until CalcRangeBounds and
    // UpdateFilterBitmaps run.
    std::memcpy(FBeginBuffer, beginKey, KeySize());
    std::memcpy(FEndBuffer, endKey, KeySize());
    FRangeInEffect = true;
}

// Sequence numbers count keys from 1, so 1 to TotalRecordCount() spans the whole table. An empty
// table gives 1 to 0, which is an empty span.
void TKarteiCursor::ClearRange() {
    FRangeInEffect = false;
    FBeginSequenceNumber = 1;
    FEndSequenceNumber = TotalRecordCount();
}

// Both ends belong to the range: a key equal to FBeginBuffer or FEndBuffer passes.
bool TKarteiCursor::KeyInRange(const std::uint8_t* key) const {
    return Keys().CompareKeys(key, FBeginBuffer) >= 0 && Keys().CompareKeys(key, FEndBuffer) <= 0;
}

void TKarteiCursor::CalcRangeBounds() {
    FBeginSequenceNumber = 1;
    FEndSequenceNumber = TotalRecordCount();
    // The sequence numbers express the range only while no filter is in effect. With filters,
    // FRangeBitmap holds the range instead, and the numbers keep spanning the whole table.
    if (!FRangeInEffect || FFiltersInEffect) return;
    Walk([&](TKarteiIndexTree& tree) {
        const TKarteiIndexPlace first = tree.FirstNotBelow(FBeginBuffer);
        const TKarteiIndexPlace last = tree.LastNotAbove(FEndBuffer);
        FBeginSequenceNumber = first ? tree.CountSequenceNumber(first) : 0;
        FEndSequenceNumber = last ? tree.CountSequenceNumber(last) : 0;
        return true;
    });
    // A range that falls between two keys gives crossed bounds. With the keys 10, 20 and 30 and
    // the range 12 to 18, the first place is 20 (number 2) and the last is 10 (number 1). Both
    // numbers then become 0, which stands for no records.
    if (FBeginSequenceNumber > FEndSequenceNumber) FBeginSequenceNumber = FEndSequenceNumber = 0;
}

void TKarteiCursor::ScanKeyRangeIntoBitmap(const std::uint8_t* beginKey, const std::uint8_t* endKey,
                                           TKarteiSparseBitmap& bitmap) {
    // Adds to the bits that are already set, so a caller that wants just this range must clear the
    // bitmap first. It must also set the bit count, because the working set takes its size from
    // there. If the walk throws, `bitmap` is unchanged.
    auto read = KeepReadLock();
    bitmap.OrBits(Walk([&](TKarteiIndexTree& tree) {
        TKarteiSparseBitmap found(bitmap.BitCount());
        TKarteiIndexPlace place = tree.FirstNotBelow(beginKey);
        const TKarteiIndexPlace last = tree.LastNotAbove(endKey);
        // Without the comparison, a range between two keys would start behind its own last place.
        // The loop below would then never meet that place, and would report a sound index as
        // corrupt.
        if (!place || !last || Keys().CompareKeys(place.Key(), last.Key()) > 0) return found;
        found.SetBit(place.RecordNumber());
        // Page number and key counter together identify a place. The first record is set before
        // the loop and each further one after Next, so the last is included and a range of one key
        // works.
        while (place.Page->Number() != last.Page->Number() || place.KeyCounter != last.KeyCounter) {
            if (!tree.Next(place)) Index().RaiseCorruptError();
            found.SetBit(place.RecordNumber());
        }
        return found;
    }));
    read.Run();
}

// Filters

bool TKarteiCursor::HasActiveFilter() const {
    return std::any_of(FFilters.begin(), FFilters.end(),
                       [](const TKarteiFilter* filter) { return filter->IsActive; });
}

// Physical navigation counts as a filter even if none is active, because FFilterBitmap then
// decides which records are visited.
void TKarteiCursor::UpdateFiltersInEffect() {
    FFiltersInEffect = IsPhysicalNavigation() || HasActiveFilter();
}

bool TKarteiCursor::HasActiveCallbackFilter() const {
    return std::any_of(FFilters.begin(), FFilters.end(), [](const TKarteiFilter* filter) {
        return filter->IsActive && filter->IsCallbackFilter();
    });
}

int TKarteiCursor::AddFilter(std::unique_ptr<TKarteiFilter> filter) {
    return RegisterFilter(std::move(filter));
}

// Adds the filter to FFilters. Filters that start from the results of other filters come last.
int TKarteiCursor::RegisterFilter(std::unique_ptr<TKarteiFilter> filter) {
    // Checks the limit before anything is stored, so a refused filter leaves both containers
    // unchanged.
    if (FFilters.size() == MaxFilterCount) RaiseTableError(KARTEI_INTERNALLIMIT);
    TKarteiFilter& added = FFilterHandles.AddObject(std::move(filter));
    // FFilterHandles owns the filter, and FFilters only points to it, in the order of evaluation.
    // If FFilters holds A and then B, and only B uses existing bitmaps, a plain filter C gives A,
    // C, B. Another filter D that uses existing bitmaps goes to the end.
    const auto place =
        added.UseExistingBitmaps
            ? FFilters.end()
            : std::find_if(FFilters.begin(), FFilters.end(),
                           [](const TKarteiFilter* other) { return other->UseExistingBitmaps; });
    FFilters.insert(place, &added);
    return added.Handle();
}

int TKarteiCursor::AddFilter(TKarteiFilterEvent onFilter, bool useExistingBitmaps) {
    if (!onFilter)
        RaiseError(KARTEI_INVALIDFILTER, {.TableName = ProperTableName(),
                                          .DatabaseName = ProperDatabaseName(),
                                          .Message = "invalid filter specified"});
    return AddFilter(
        std::make_unique<TKarteiCallbackFilter>(*this, std::move(onFilter), useExistingBitmaps));
}

// Inactive filters count too. Without any filters the level is olNone.
TKarteiOptimizeLevel TKarteiCursor::CombinedFilterOptimizeLevel() const {
    if (FFilters.empty()) return olNone;
    TKarteiOptimizeLevel level = FFilters.front()->OptimizeLevel;
    for (const TKarteiFilter* filter : FFilters)
        level = EvaluateAndOptimizeLevels(level, filter->OptimizeLevel);
    return level;
}

TKarteiFilter& TKarteiCursor::FindFilter(int filterHandle) const {
    TKarteiFilter* const filter = FFilterHandles.FindObject(filterHandle);
    if (!filter) RaiseTableError(KARTEI_NOSUCHFILTER);
    return *filter;
}

std::vector<TKarteiFilter*> TKarteiCursor::FiltersOf(int filterHandle) const {
    // The handle 0 stands for all filters. The result is a copy of the list, which lets DropFilter
    // remove entries from FFilters while it loops over them.
    if (filterHandle == 0) return FFilters;
    return {&FindFilter(filterHandle)};
}

void TKarteiCursor::ActivateFilter(int filterHandle) {
    const std::vector<TKarteiFilter*> filters = FiltersOf(filterHandle);
    auto read = ReadAccess();
    // Filters built on an already active one were narrowed by its old results. If it now passes
    // more records, their bitmaps lack these, so they must be rebuilt. A newly activated filter
    // needs no such rebuild: CombineFilterBitmaps intersects its bitmap with theirs anyway.
    const bool isChanged = filterHandle != 0 && filters.front()->IsActive;
    // If evaluation throws, switches all these filters off, even one that was active before, and
    // works out the shown records without them.
    TKarteiScopeGuard deactivate([&] {
        for (TKarteiFilter* filter : filters) filter->IsActive = false;
        UpdateShownRecords();
    });
    // An inactive filter is skipped when VerifyRangeAndFilters handles a changed record, so it
    // must start afresh here.
    for (TKarteiFilter* filter : filters)
        if (!std::exchange(filter->IsActive, true)) filter->Reset(); // its caches are outdated
    // Must come before UpdateFilterBitmaps, which fills FRangeBitmap only if FFiltersInEffect is
    // set.
    UpdateFiltersInEffect();
    const std::uint32_t start = SysTickCount();
    UpdateFilterBitmaps(filters);
    if (isChanged) UpdateDependentFilters(filters.front());
    FFilterExecutionTime = TickDifference(start, SysTickCount()) / 1000.0;
    UpdateShownRecords();
    deactivate.Dismiss();
    read.Run();
}

void TKarteiCursor::DeactivateFilter(int filterHandle) {
    const std::vector<TKarteiFilter*> filters = FiltersOf(filterHandle);
    for (TKarteiFilter* filter : filters) filter->IsActive = false;
    RefreshAfterFilterRemoval();
}

void TKarteiCursor::DropFilter(int filterHandle) {
    for (const TKarteiFilter* filter : FiltersOf(filterHandle)) UnregisterFilter(*filter);
    RefreshAfterFilterRemoval();
}

// Removes the pointer from FFilters first, so that the list doesn't refer to a filter that its
// owner has given up.
void TKarteiCursor::UnregisterFilter(const TKarteiFilter& filter) {
    std::erase(FFilters, &filter);
    FFilterHandles.RemoveObject(filter.Handle());
}

// Rebuilds the record sets of the filters that start from the results of earlier filters. If
// changedFilter isn't null, only rebuilds those that come after it.
void TKarteiCursor::UpdateDependentFilters(const TKarteiFilter* changedFilter) {
    // A null changedFilter isn't found in the list, so the copy starts at the first filter.
    // Filters with olFull are left out because UpdateFilterBitmap doesn't start them from earlier
    // results.
    const auto changed = std::find(FFilters.begin(), FFilters.end(), changedFilter);
    std::vector<TKarteiFilter*> builtOnOthers;
    std::copy_if(changed == FFilters.end() ? FFilters.begin() : changed + 1, FFilters.end(),
                 std::back_inserter(builtOnOthers), [](const TKarteiFilter* filter) {
                     return filter->UseExistingBitmaps && filter->OptimizeLevel != olFull;
                 });
    UpdateFilterBitmaps(builtOnOthers);
}

// Filters that were built on the removed one still lack the records that it rejected. So rebuilds
// them before the bitmaps are combined.
void TKarteiCursor::RefreshAfterFilterRemoval() {
    auto read = ReadAccess();
    UpdateFiltersInEffect();
    UpdateDependentFilters(nullptr);
    UpdateShownRecords();
    read.Run();
}

// The order matters: CalcRangeBounds needs the new FFiltersInEffect, and BuildFilterKeys needs the
// bitmap and the count from CombineFilterBitmaps. The bitmaps of the active filters must already
// be up to date.
void TKarteiCursor::UpdateShownRecords() {
    UpdateFiltersInEffect();
    CalcRangeBounds();
    CombineFilterBitmaps();
    BuildFilterKeys();
    RepositionCurrentRecord();
}

// Rebuilding all sets

void TKarteiCursor::RefreshRangeAndFilters() {
    // Unlike UpdateShownRecords, this evaluates all active filters again, but neither sets
    // FFiltersInEffect nor repositions the cursor.
    if (FRangeFilterUpdating) return;
    auto read = KeepReadLock();
    CalcRangeBounds();
    if (FFiltersInEffect)
        for (TKarteiFilter* filter : FFilters)
            if (filter->IsActive) filter->Reset();
    UpdateFilterBitmaps(FFilters);
    CombineFilterBitmaps();
    BuildFilterKeys();
    read.Run();
}

// `filters` must be in the order of evaluation.
void TKarteiCursor::UpdateFilterBitmaps(const std::vector<TKarteiFilter*>& filters) {
    auto changes = PostponeChanges();
    if (FRangeInEffect && FFiltersInEffect) {
        // Clears the old range first, because the scan only adds bits.
        FRangeBitmap.ClearBits();
        FRangeBitmap.SetBitCount(PhysicalRecordsUsed());
        ScanKeyRangeIntoBitmap(FBeginBuffer, FEndBuffer, FRangeBitmap);
    }
    for (TKarteiFilter* filter : filters)
        if (filter->IsActive && PhysicalRecordsUsed() > 0) UpdateFilterBitmap(*filter);
    changes.Run();
}

// Works out the set from which the filter starts, then lets it evaluate. With the range records 1
// to 4 and an earlier active filter that passes 2, 4 and 6, a filter that uses existing bitmaps
// starts from 2 and 4. Without a range it starts from a copy of the first active earlier bitmap,
// narrowed by the next ones.
void TKarteiCursor::UpdateFilterBitmap(TKarteiFilter& filter) {
    bool withinBitmap = FRangeInEffect;
    if (withinBitmap) filter.Bitmap = FRangeBitmap;
    filter.Bitmap.SetBitCount(PhysicalRecordsUsed());
    for (const TKarteiFilter* earlier : FFilters) {
        // Only filters before this one in FFilters can contribute. A filter with olFull, or one
        // that doesn't use existing bitmaps, starts from the range alone.
        if (earlier == &filter || filter.OptimizeLevel == olFull || !filter.UseExistingBitmaps)
            break;
        if (!earlier->IsActive) continue;
        if (withinBitmap)
            filter.Bitmap.AndBits(earlier->Bitmap);
        else
            filter.Bitmap = earlier->Bitmap;
        withinBitmap = true;
    }
    filter.Update(withinBitmap);
}

// Intersects the range, or else all records, with the bitmap of each active filter. Evaluates
// nothing itself.
void TKarteiCursor::CombineFilterBitmaps() {
    if (!FFiltersInEffect) return;
    FFilterBitmap.SetBitCount(PhysicalRecordsUsed());
    if (FRangeInEffect)
        FFilterBitmap = FRangeBitmap;
    else
        FFilterBitmap.SetBits();
    for (const TKarteiFilter* filter : FFilters)
        if (filter->IsActive) FFilterBitmap.AndBits(filter->Bitmap);
    // Without filters and range, FFilterBitmap includes deleted records, so its size isn't used.
    FFilterRecordCount = HasActiveFilter() || FRangeInEffect
                             ? std::min(FFilterBitmap.TotalBitsSet(), TotalRecordCount())
                             : TotalRecordCount();
}

void TKarteiCursor::BuildFilterKeys() {
    FFilterKeys.ClearFilterKeys();
    FFilterKeyPos = 0;
    // Builds the sorted key list only if few records pass. With 10000 physical records and a
    // threshold of 5, 500 records still get a list (50000 isn't above 50000), but 501 don't. The
    // factor 100.0 makes this floating-point arithmetic, so large counts don't overflow.
    if (!FFiltersInEffect || IsPhysicalNavigation() || FRangeInEffect || FFilterRecordCount == 0 ||
        FFilterRecordCount * 100.0 > double(PhysicalRecordsUsed()) * Engine().FilterIndexThreshhold)
        return;
    // Remembers the index to which the keys belong, as they are made and sorted for the current
    // one.
    FFilterKeyIndexPos = FIndexPos;
    std::vector<std::uint8_t> record(RecordSize());
    TKarteiKey key;
    for (int number = 0; FFilterBitmap.NextBitSet(number);) {
        ReadRecordInto(number, record.data());
        GetKeyValues(record.data(), key);
        FFilterKeys.Add(Keys(), key);
    }
    // Sorts once after all keys are added, since the bitmap delivers them by record number and not
    // by key.
    FFilterKeys.Sort(Keys());
}

void TKarteiCursor::UpdateFilterKeyPos() {
    if (FilterKeysInUse()) FFilterKeys.FindFilterKey(Keys(), FCurrentKey, FFilterKeyPos);
}

// Updating bitmaps when a record changes

static void PutBit(TKarteiSparseBitmap& bitmap, int number, bool value) {
    value ? bitmap.SetBit(number) : bitmap.ClearBit(number);
}

// Updates the bitmaps of the range and the filters after this record has changed. Returns whether
// the record now passes.
bool TKarteiCursor::VerifyRangeAndFilters(int recordNumber, const std::uint8_t* record) {
    if (PhysicalRecordsUsed() == 0) return false;
    if (IsPhysicalNavigation() && !HasActiveFilter()) return true;
    bool passes = RecordHeader(record).Status != rsDeleted;
    if (passes && FRangeInEffect) {
        TKarteiKey key;
        GetKeyValues(record, key);
        passes = KeyInRange(key);
    }
    // Without filters no bitmap is in use, so the status and the range alone decide.
    if (!FFiltersInEffect) return passes;
    if (FRangeInEffect) {
        FRangeBitmap.SetBitCount(PhysicalRecordsUsed());
        PutBit(FRangeBitmap, recordNumber, passes);
    }
    bool passesAll = passes;
    const bool isLive = RecordHeader(record).Status != rsDeleted;
    for (TKarteiFilter* filter : FFilters) {
        if (!filter->IsActive) continue;
        // Tests the filter even if the record is outside the range or has failed an earlier
        // filter, because each active filter's bitmap needs its own correct bit.
        const bool passesFilter = isLive && filter->PassesRecord(record, recordNumber);
        // A new record may lie beyond the old end of the bitmap, so adjusts the size before
        // setting the bit.
        filter->Bitmap.SetBitCount(PhysicalRecordsUsed());
        PutBit(filter->Bitmap, recordNumber, passesFilter);
        passesAll &= passesFilter;
    }
    return passesAll;
}

void TKarteiCursor::RefreshRangeAndFilterUpdate(int recordUpdated, const std::uint8_t* record,
                                                const std::uint8_t* oldRecord) {
    auto read = KeepReadLock();
    CalcRangeBounds();
    if (FFiltersInEffect) {
        const bool passes = VerifyRangeAndFilters(recordUpdated, record);
        CombineFilterBitmaps();
        if (FilterKeysInUse()) {
            TKarteiKey key;
            // The list is ordered by key, so the old record's values are needed to find the entry.
            // The new key goes in only if the changed record passes.
            GetKeyValues(oldRecord, key);
            FFilterKeys.Remove(Keys(), key);
            GetKeyValues(record, key);
            if (passes) FFilterKeys.Insert(Keys(), key);
        }
    }
    read.Run();
}

// A deleted record can't pass, so clears its bits without evaluating anything, in inactive filters
// too.
void TKarteiCursor::RefreshRangeAndFilterDelete(int recordDeleted, const std::uint8_t* record) {
    auto read = KeepReadLock();
    CalcRangeBounds();
    if (FFiltersInEffect) {
        FRangeBitmap.ClearBit(recordDeleted);
        for (TKarteiFilter* filter : FFilters) filter->Bitmap.ClearBit(recordDeleted);
        CombineFilterBitmaps();
        if (FilterKeysInUse()) {
            TKarteiKey key;
            GetKeyValues(record, key);
            FFilterKeys.Remove(Keys(), key);
        }
    }
    read.Run();
}

// Evaluating a filter record by record

void TKarteiCursor::EvaluateFilterRecords(TKarteiSparseBitmap& bitmap, bool withinBitmap,
                                          const TPasses& passes) {
    bitmap.SetBitCount(PhysicalRecordsUsed());
    if (!withinBitmap) bitmap.SetBits();
    // Releases the read lock after each part, so that other users can write.
    const int part = std::max(1, bitmap.TotalBitsSet() / std::max(1, Engine().MaxReadLockCount));

    auto read = KeepReadLock();
    std::vector<std::uint8_t> record(RecordSize());
    int count = 0;
    for (int number = 0; bitmap.NextBitSet(number);) {
        if (!ReadAndTestRecord(number, record.data(), passes)) bitmap.ClearBit(number);
        // With StrictChangeDetection the lock isn't released between the parts.
        if (++count % part == 0 && !Session().StrictChangeDetection)
            FTableManager->ReadUnlockTable();
    }
    read.Run();
}

bool TKarteiCursor::ReadAndTestRecord(int recordNumber, std::uint8_t* record,
                                      const TPasses& passes) {
    try {
        ReadRecordInto(recordNumber, record, dirForward);
        if (RecordHeader(record).Status == rsDeleted) return false;
        // The values of expression fields must be in the buffer before `passes` looks at the
        // record.
        if (FHasExpressionFields) CalcExpressionFields(record);
        return passes(record, recordNumber);
    } catch (const EKarteiEngineError& e) {
        if (e.ErrorCode != KARTEI_KEYORRECDELETED) throw;
        return false; // deleted by another user meanwhile
    }
}

void TKarteiCursor::DropDeletedRecordBits(TKarteiSparseBitmap& bitmap) {
    // If the counts are equal, no slot holds a deleted record, which saves reading them all.
    // Otherwise the test below accepts everything, so only the status check in ReadAndTestRecord
    // clears bits.
    if (TotalRecordCount() == PhysicalRecordsUsed()) return;
    EvaluateFilterRecords(bitmap, true, [](const std::uint8_t*, int) { return true; });
}

} // namespace kartei
