// The records of a damaged data file, found by the fields that the table is known to have: what the
// file's own header says of them doesn't count. For tables without BLOBs.
//
//     const TKarteiStoredRecords records(emptyTable, damagedTable, password);
//     Write(fileName, records.File());
//
// Both are the bytes of data files; the first one belongs to a sound table with these fields.
#pragma once

#include "engine/session/Password.h"
#include "engine/storage/TableFormats.h"

#include <span>
#include <unordered_set>
#include <vector>

namespace kartei {

class TKarteiStoredRecords {
public:
    using TBytes = std::vector<std::uint8_t>;

    // The password is that of an enciphered table, else null.
    TKarteiStoredRecords(std::span<const std::uint8_t> emptyTable,
                         std::span<const std::uint8_t> damagedTable,
                         const TKarteiPassword* password);

    // The data file of a table without indexes that has all records of which anything is left.
    // Their IDs count from 1, and new ones go on where the old table was. Its index file is that of
    // an empty table, or is missing.
    const TBytes& File() const { return FFile; }

    int SoundCount() const { return FCount - static_cast<int>(FDamaged.size()); }
    // The IDs of those whose checksum doesn't fit.
    const std::unordered_set<int>& Damaged() const { return FDamaged; }
    // What the table had before it was damaged, as far as that can be told.
    int FormerCount() const { return FFormerCount; }

private:
    struct TSlot {
        std::span<std::uint8_t> Bytes;
        TKarteiRecordHeader Header;
        bool IsBlank = false;
        bool IsSound = false;
    };

    std::vector<TSlot> ReadSlots(TBytes& records, const TKarteiPassword* password) const;
    void TakeRecords(const std::vector<TSlot>& slots, const TKarteiDataHeader& damagedHeader,
                     const TKarteiPassword* password);
    void CountFormer(const std::vector<TSlot>& slots, const TKarteiDataHeader& damagedHeader);
    bool IsLikeOwn(const TKarteiDataHeader& header) const;

    TKarteiDataHeader FHeader; // of the new file
    TBytes FFile;
    int FCount = 0;
    std::unordered_set<int> FDamaged;
    int FFormerCount = 0;
};

// How many records of a data file aren't as they were written, or are missing; -1 when it doesn't
// even describe its fields.
int CountDamagedRecords(std::span<const std::uint8_t> file, const TKarteiPassword* password);

} // namespace kartei
