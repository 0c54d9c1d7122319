// Steps through the records that a cursor shows, and keeps a copy of the one it has reached.
//
// In natural order it goes on behind the number that it read last. So whatever is written to the
// table meanwhile, and wherever that leaves the cursor, no record is met twice or passed over.
#pragma once

#include "engine/cursor/Cursor.h"

#include <cstdint>
#include <vector>

namespace kartei {

class TKarteiRecordReader {
public:
    explicit TKarteiRecordReader(TKarteiCursor& cursor) : FCursor(cursor) {}

    void Start(TKarteiDirection direction = dirForward); // backward only by an index
    bool NextRecord();                                   // never a deleted one
    void SetBlank() { FHasRecord = false; }              // as behind the last one

    const std::vector<std::uint8_t>& Record() const { return FRecord; }
    int RecordNumber() const { return FNumber; } // in the data file

    // As TKarteiEvaluateFieldEvent does. Without a record every column is NULL.
    void SupplyValue(TKarteiExprToken& column, TKarteiNumbering numbering) const;

private:
    bool NextByNumber();
    bool NextByKey();

    TKarteiCursor& FCursor;
    TKarteiDirection FDirection = dirForward;
    std::vector<std::uint8_t> FRecord;
    int FNumber = 0;
    bool FHasRecord = false;
};

} // namespace kartei
