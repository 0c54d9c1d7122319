// One filter of a cursor, with the set of records that pass it.
//
// The cursor keeps the set current while records change, so that moving through filtered records
// asks no filter again. Conditions are TKarteiExpressionFilter.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/expression/ExprTypes.h"
#include "engine/support/HandleObjects.h"
#include "engine/support/SparseBitmap.h"

#include <utility>

namespace kartei {

struct TKarteiFilterOptions {
    bool UseExisting = false;   // may look only at the records that filters before it let pass
    bool CalculateCosts = true; // chooses indexes by how many records they find
    // Only for conditions in text form.
    bool CaseInsensitive = false; // "=" and "<>" ignore letter case
    bool NoPartialMatch = false;  // "*" at the end of a text stands for itself
};

class TKarteiFilter : public TKarteiHandleObject {
public:
    bool IsActive = false; // a new filter isn't
    const bool UseExistingBitmaps;
    // How far indexes answer it. One that they answer fully gains nothing from filters before it.
    TKarteiOptimizeLevel OptimizeLevel = olNone;
    TKarteiSparseBitmap Bitmap; // by record number

    virtual bool IsCallbackFilter() const { return false; }

    // Builds the set anew. With withinBitmap only records that are in it now can stay.
    virtual void Update(bool withinBitmap) = 0;
    virtual void Reset() {} // forgets what it keeps for the next Update
    // The answer for one record as it is now.
    virtual bool PassesRecord(const std::uint8_t* record, int recordNumber) = 0;

protected:
    explicit TKarteiFilter(bool useExistingBitmaps) : UseExistingBitmaps(useExistingBitmaps) {}
};

// Asks the application for every record.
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
