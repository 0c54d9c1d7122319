/*
 * Reads by record number in natural order, and through the cursor's next and prior calls
 * otherwise; IsPhysicalNavigation decides this on each call. Start must run before NextRecord,
 * because it sizes the buffer that records are copied into. FHasRecord then tells SupplyValue
 * whether to read from that buffer or to give NULL.
 */
#include "engine/sql/query/RecordReader.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/expression/ValueConversions.h"

#include <algorithm>

namespace kartei {

void TKarteiRecordReader::Start(TKarteiDirection direction) {
    FDirection = direction;
    FRecord.resize(FCursor.RecordSize());
    FNumber = 0;
    FHasRecord = false;
    // NextByNumber positions the cursor itself, starting from FNumber.
    if (FCursor.IsPhysicalNavigation()) return;
    direction == dirForward ? FCursor.SetToBegin() : FCursor.SetToEnd();
}

bool TKarteiRecordReader::NextRecord() {
    FHasRecord = FCursor.IsPhysicalNavigation() ? NextByNumber() : NextByKey();
    return FHasRecord;
}

bool TKarteiRecordReader::NextByNumber() {
    auto read = FCursor.ReadAccess();
    bool found = false;
    while (!found) {
        // If there is no record with this or a higher number, the cursor returns to the last one.
        FCursor.GotoPhysicalRecordOrNeighbour(FNumber + 1);
        if (FCursor.PhysicalRecordNumber() > FNumber) FCursor.RefreshCurrentRecord(dirForward);
        if (FCursor.PhysicalRecordNumber() <= FNumber) break;
        // Deleted records advance the number too, or the loop would find the same one again. With
        // records 1, 2 (deleted) and 3, the calls stop at 1 and 3; the next one asks for 4, gets
        // at most 3 and ends.
        FNumber = FCursor.PhysicalRecordNumber();
        found = FCursor.RecordHeader(FCursor.CurrentRecordBuffer()).Status != rsDeleted;
    }
    if (found) std::copy_n(FCursor.CurrentRecordBuffer(), FRecord.size(), FRecord.data());
    read.Run();
    return found;
}

bool TKarteiRecordReader::NextByKey() {
    const int result = FDirection == dirForward ? FCursor.GetNextRecord(FRecord.data())
                                                : FCursor.GetPriorRecord(FRecord.data());
    FNumber = FCursor.PhysicalRecordNumber();
    return result == 0;
}

void TKarteiRecordReader::SupplyValue(TKarteiExprToken& column, TKarteiNumbering numbering) const {
    if (FHasRecord)
        ReadFieldIntoToken(FCursor, numbering, FRecord.data(), column);
    else
        AssignNull(column);
}

} // namespace kartei
