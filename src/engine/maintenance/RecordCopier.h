// Copies records from one table to another: values byte by byte, BLOBs with their contents.
#pragma once

#include "engine/cursor/Cursor.h"

#include <vector>

namespace kartei {

class TKarteiRecordCopier {
public:
    // Copies between two tables with the same fields.
    TKarteiRecordCopier(TKarteiCursor& source, TKarteiCursor& target);
    // sourceFields: the source of each target field, in the target's order and with the same type.
    TKarteiRecordCopier(TKarteiCursor& source, std::vector<TKarteiFieldDefinition> sourceFields,
                        TKarteiCursor& target);

    // Appends a copy with the same record ID and, if keepHash is set, the same hash. Doesn't check
    // unique indexes, and assigns no automatic numbers.
    void Append(const std::uint8_t* record, bool keepHash);

private:
    TKarteiCursor& FSource;
    const std::vector<TKarteiFieldDefinition> FSourceFields;
    TKarteiCursor& FTarget;
    std::vector<std::uint8_t> FRecord; // of the target
};

// Sets a BLOB in a new record. It is written with the record, or discarded by FreeAllBlobs.
void PutBlobContent(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                    std::span<const std::uint8_t> content);

} // namespace kartei
