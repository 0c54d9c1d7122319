/*
 * Copies records between tables whose fields match in type but may lie at other offsets. Append
 * rebuilds the record in FRecord, a buffer of the target's record size that is reused from call to
 * call: plain values go over as raw bytes, BLOBs through PutBlobContent. The target's cursor then
 * appends the record together with its open BLOBs.
 */
#include "engine/maintenance/RecordCopier.h"

#include "engine/cursor/FieldExpressions.h"

#include <algorithm>

namespace kartei {

static std::vector<TKarteiFieldDefinition> StoredFields(const TKarteiCursor& cursor) {
    std::vector<TKarteiFieldDefinition> fields;
    for (int i = 1; i <= cursor.PhysicalFieldCount(); i++)
        fields.push_back(cursor.GetPhysicalFieldDefinitionByPos(i));
    return fields;
}

TKarteiRecordCopier::TKarteiRecordCopier(TKarteiCursor& source, TKarteiCursor& target)
    : TKarteiRecordCopier(source, StoredFields(source), target) {}

TKarteiRecordCopier::TKarteiRecordCopier(TKarteiCursor& source,
                                         std::vector<TKarteiFieldDefinition> sourceFields,
                                         TKarteiCursor& target)
    : FSource(source),
      FSourceFields(std::move(sourceFields)),
      FTarget(target),
      FRecord(target.RecordSize()) {}

void TKarteiRecordCopier::Append(const std::uint8_t* record, bool keepHash) {
    std::uint8_t* const copy = FRecord.data();
    FTarget.ClearRecord(copy);
    TKarteiRecordHeader header = TKarteiCursor::RecordHeader(record);
    // The copy is in use even if the source has marked the record as deleted.
    header.Status = rsActive;
    TKarteiCursor::SetRecordHeader(copy, header);

    // If a later field or AppendRecord throws, the BLOBs opened so far would otherwise stay open
    // in the target's cursor.
    TKarteiScopeGuard freeBlobs([&] { FTarget.FreeAllBlobs(true); });
    for (std::size_t i = 0; i < FSourceFields.size(); i++) {
        const TKarteiFieldDefinition& field = FSourceFields[i];
        const int number = static_cast<int>(i) + 1;
        // Outside the header, a field begins with a flag byte, 0 for null. That is why DataSize +
        // 1 bytes are copied: 21 for a field of 20.
        const std::uint8_t* const value = record + field.Offset;
        const bool liesInHeader = field.FieldNum >= RecordHashFieldNum; // without a null flag
        if (!liesInHeader && *value == 0) continue;
        if (liesInHeader)
            FTarget.PutPhysicalField(number, copy, value);
        else if (field.DataType == dtBlob)
            PutBlobContent(FTarget, number, copy, ReadBlobContent(FSource, field, record));
        else
            std::copy_n(value, field.DataSize + 1,
                        copy + FTarget.GetPhysicalFieldDefinitionByPos(number).Offset);
    }
    FTarget.AppendRecord(copy, {.RefreshFilter = false,
                                .SetRecordHash = !keepHash,
                                .SkipKeyChecks = true,
                                .SkipAutoInc = true});
    freeBlobs.Dismiss();
}

void PutBlobContent(TKarteiCursor& cursor, int fieldNum, std::uint8_t* record,
                    std::span<const std::uint8_t> content) {
    cursor.OpenBlob(fieldNum, record, bmReadWrite, fnStored, true);
    // The size is passed as an int, so the content must be smaller than 2 GB.
    cursor.PutBlob(fieldNum, record, 0, content.data(), static_cast<int>(content.size()), fnStored);
}

} // namespace kartei
