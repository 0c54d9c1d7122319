// One record of the data file: 25 bytes of header (TKarteiRecordHeader), then the fields.
#pragma once

#include "engine/storage/BufferCache.h"
#include "engine/storage/TableFormats.h"

namespace kartei {

class TKarteiDataFile;

class TKarteiRecord final : public TKarteiBuffer {
public:
    explicit TKarteiRecord(TKarteiDataFile& file);

    TKarteiRecordStatus Status() const { return TKarteiRecordStatus(Buffer()[0]); }
    void SetStatus(TKarteiRecordStatus value);
    // Returns the number of the next deleted record, or 0 if this is the last one or isn't deleted.
    int NextFreeNumber() const { return Status() == rsDeleted ? OriginalNumber() : 0; }
    void SetNextFreeNumber(int value);
    // The record's own number or, in a deleted record, the number of the next deleted record.
    // Setting it doesn't mark the record as changed.
    int OriginalNumber() const { return LoadValue<std::int32_t>(Buffer() + 1); }
    void SetOriginalNumber(int value) { StoreValue<std::int32_t>(Buffer() + 1, value); }
    int ID() const { return LoadValue<std::int32_t>(Buffer() + 5); }
    void SetID(int value);
    TMD5Digest Hash() const { return LoadValue<TMD5Digest>(Buffer() + 9); }
    void SetHash(const TMD5Digest& value);

    void Initialize(std::uint8_t definitionPos) override;
    void Read(std::uint8_t* readBuffer) override;
    void Write(std::uint8_t* writeBuffer) const override;
};

} // namespace kartei
