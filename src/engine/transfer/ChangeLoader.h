// Applies the changes of cached updates to the table, one by one, and asks the cursor's
// OnCacheError about each that fails. Range and filters play no part; they need a refresh
// afterwards.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

class TKarteiChangeLoader {
public:
    // A changed record gets the values of these fields (positions), and keeps the others.
    TKarteiChangeLoader(TKarteiCursor& cursor, std::vector<int> fields)
        : FCursor(cursor), FFields(std::move(fields)), FStored(cursor.RecordSize()) {}

    // The header tells what happened to the record (Status), which it is (Number; 0: a new one) and
    // what it was like when it was copied (ID, Hash).
    void Apply(std::uint8_t* change);

private:
    bool ReadStored(const TKarteiRecordHeader& seen);
    void Try(TKarteiCacheOperation operation, const TKarteiRecordHeader& seen,
             std::uint8_t* change);
    void Update(int number, const std::uint8_t* change);
    void CopyBlob(int fieldPos, const std::uint8_t* change, std::uint8_t* record);
    TKarteiCacheResponse CacheError(TKarteiCacheOperation operation, TKarteiRecordHeader& seen,
                                    std::uint8_t* change, const std::exception& error,
                                    bool retrying);

    TKarteiCursor& FCursor;
    const std::vector<int> FFields;
    TKarteiBytes FStored; // what the table holds of the record
};

} // namespace kartei
