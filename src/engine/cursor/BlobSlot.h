// What a record holds in place of a BLOB's content.
#pragma once

#include "engine/cursor/Cursor.h"

#include <algorithm>

namespace kartei {

// A BLOB field as it is stored in the record.
struct TBlobSlot {
    TKarteiFlag HasValue;
    TKarteiInt32 Reference; // first block's number; while the BLOB is open, its negated handle
    TKarteiInt32 Signature;

    // Returns 0 if the BLOB isn't open.
    int Handle() const { return Reference < 0 ? -std::max<int>(Reference, -INT32_MAX) : 0; }
};
static_assert(sizeof(TBlobSlot) == 9);

inline TBlobSlot LoadSlot(const TKarteiFieldDefinition& field, const std::uint8_t* record) {
    return LoadValue<TBlobSlot>(record + field.Offset);
}

inline void StoreSlot(const TKarteiFieldDefinition& field, std::uint8_t* record, TBlobSlot slot) {
    if (slot.Reference == 0) slot.HasValue = false; // a discarded change can leave the flag set
    StoreValue(record + field.Offset, slot);
}

// Visits the stored BLOB fields, even those that the cursor doesn't show.
template <class TAction>
void ForEachBlobField(const TKarteiCursor& cursor, TAction action) {
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++) {
        const TKarteiFieldDefinition& field = cursor.GetPhysicalFieldDefinitionByPos(i);
        if (field.DataType == dtBlob) action(field);
    }
}

} // namespace kartei
