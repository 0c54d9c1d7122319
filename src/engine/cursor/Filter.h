// One filter of a cursor, with the set of records that pass it. For conditions see
// TKarteiExpressionFilter.
//
// The cursor updates the set when records change, so that moving evaluates no filter.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/expression/ExprTypes.h"
#include "engine/support/HandleObjects.h"
#include "engine/support/SparseBitmap.h"

#include <utility>

namespace kartei {

struct TKarteiFilterOptions {
    bool UseExisting = false;   // may skip records that earlier filters reject
    bool CalculateCosts = true; // chooses indexes by how many records they find
    // Only for conditions in text form.
    bool CaseInsensitive = false; // "=" and "<>" ignore letter case
    bool NoPartialMatch = false;  // "*" at the end of a text stands for itself
};

class TKarteiFilter : public TKarteiHandleObject {
public:
    bool IsActive = false;
    const bool UseExistingBitmaps;
    // How far indexes can answer the filter; olFull means completely. At other levels, records must
    // be read. If UseExistingBitmaps is set, records that earlier filters reject are skipped.
    TKarteiOptimizeLevel OptimizeLevel = olNone;
    TKarteiSparseBitmap Bitmap; // by record number

    virtual bool IsCallbackFilter() const { return false; }

    // Rebuilds Bitmap or, with withinBitmap, only removes the records that don't pass.
    virtual void Update(bool withinBitmap) = 0;
    virtual void Reset() {} // discards what Update has cached
    virtual bool PassesRecord(const std::uint8_t* record, int recordNumber) = 0;

protected:
    explicit TKarteiFilter(bool useExistingBitmaps) : UseExistingBitmaps(useExistingBitmaps) {}
};

// Calls the application for every record.
class TKarteiCallbackFilter final : public TKarteiFilter {
public:
    TKarteiCallbackFilter(TKarteiCursor& cursor, TKarteiFilterEvent onFilter,
                          bool useExistingBitmaps)
        : TKarteiFilter(useExistingBitmaps), FCursor(cursor), FOnFilter(std::move(onFilter)) {}

    bool IsCallbackFilter() const override { return true; }
    void Update(bool withinBitmap) override;
    bool PassesRecord(const std::uint8_t* record, int recordNumber) override {
        return FOnFilter(FCursor, record, recordNumber);
    }

private:
    TKarteiCursor& FCursor;
    const TKarteiFilterEvent FOnFilter;
};

} // namespace kartei
