// Copies records from one table to another. Values are copied byte by byte, and BLOBs with their
// contents into blocks of their own.
#pragma once

#include "engine/cursor/Cursor.h"

#include <vector>

namespace kartei {

class TKarteiRecordCopier {
public:
    // For tables with the same fields.
    TKarteiRecordCopier(TKarteiCursor& source, TKarteiCursor& target);
    // sourceFields are the fields from which the target's fields are copied, in the target's order.
    // Their types must be the same.
    TKarteiRecordCopier(TKarteiCursor& source, std::vector<TKarteiFieldDefinition> sourceFields,
                        TKarteiCursor& target);

    // The copy has the record's ID, and with keepHash its hash. Keys of unique indexes aren't
    // checked, and automatic numbers stay as they are.
    void Append(const std::uint8_t* record, bool keepHash);

private:
    TKarteiCursor& FSource;
    const std::vector<TKarteiFieldDefinition> FSourceFields;
    TKarteiCursor& FTarget;
    std::vector<std::uint8_t> FRecord; // of the target
};

// Opens a BLOB of a new record and sets its content. The content is written together with the
// record, or discarded by FreeAllBlobs.
void PutBlobContent(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                    std::span<const std::uint8_t> content);

} // namespace kartei
