// One filter of a cursor, with the set of records that pass it.
//
// The cursor keeps the set current while records change, so that moving through filtered records
// asks no filter again.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/support/HandleObjects.h"
#include "engine/support/SparseBitmap.h"

#include <utility>

namespace kartei {

class TKarteiFilter : public TKarteiHandleObject {
public:
    bool IsActive = false; // a new filter isn't
    // It may look at the records only that filters before it let pass.
    const bool UseExistingBitmaps;
    TKarteiSparseBitmap Bitmap; // by record number

    virtual bool IsCallbackFilter() const { return false; }
    // Indexes answer all of it, so that it gains nothing from the filters before it.
    virtual bool FullyOptimized() const { return false; }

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
