// Applies cached updates to the table, and calls the cursor's OnCacheError for each that fails.
// Ignores range and filters; refresh the cursor afterwards.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

class TKarteiChangeLoader {
public:
    // `fields` are the positions of the fields that are written if a record was changed. New
    // records are written completely.
    TKarteiChangeLoader(TKarteiCursor& cursor, std::vector<int> fields)
        : FCursor(cursor), FFields(std::move(fields)), FStored(cursor.RecordSize()) {}

    // Applies one changed record. CachedUpdates.h describes the record's header.
    void Apply(std::uint8_t* change);

private:
    bool LocateAndReadStored(const TKarteiRecordHeader& seenHeader);
    void ApplyOrThrow(TKarteiCacheOperation operation, const TKarteiRecordHeader& seenHeader,
                      std::uint8_t* change);
    void Update(int number, const std::uint8_t* change);
    void CopyBlob(int fieldPos, const std::uint8_t* change, std::uint8_t* record);
    TKarteiCacheResponse CacheError(TKarteiCacheOperation operation,
                                    TKarteiRecordHeader& seenHeader, std::uint8_t* change,
                                    const std::exception& error, bool retrying);

    TKarteiCursor& FCursor;
    const std::vector<int> FFields;
    TKarteiBytes FStored; // the record as it is in the table
};

} // namespace kartei
