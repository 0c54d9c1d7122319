// Reads the records of a cursor one after the other, and keeps a copy of the current one.
//
// In natural order, it continues behind the number of the record that it read last. So it reads no
// record twice and skips none, even if records are written or the cursor is moved meanwhile.
#pragma once

#include "engine/cursor/Cursor.h"

#include <cstdint>
#include <vector>

namespace kartei {

class TKarteiRecordReader {
public:
    explicit TKarteiRecordReader(TKarteiCursor& cursor) : FCursor(cursor) {}

    void Start(TKarteiDirection direction = dirForward); // backward only with an index
    bool NextRecord();                                   // skips deleted records
    void SetBlank() { FHasRecord = false; }              // columns are NULL until the next record

    const std::vector<std::uint8_t>& Record() const { return FRecord; }
    int RecordNumber() const { return FNumber; } // in the data file

    // Gives the column its value in the current record, or NULL if there is none. For use in a
    // TKarteiEvaluateFieldEvent.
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
