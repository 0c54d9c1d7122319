// Copies records from one table into another. The values go over byte by byte, BLOBs with their
// contents: the copy has blocks of its own.
#pragma once

#include "engine/cursor/Cursor.h"

#include <vector>

namespace kartei {

class TKarteiRecordCopier {
public:
    // Between tables with the same fields.
    TKarteiRecordCopier(TKarteiCursor& source, TKarteiCursor& target);
    // The target's fields, in their order, get these of the source, which have the same types.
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

// Gives a new record a BLOB. It is written with the record, or goes with FreeAllBlobs.
void PutBlobContent(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                    std::span<const std::uint8_t> content);

} // namespace kartei
