// Finds the records in a damaged data file. Only for tables without BLOBs.
//
//     const TKarteiStoredRecords records(emptyTable, damagedTable, password);
//     Write(fileName, records.File());
//
// Both tables are the bytes of data files. `emptyTable` comes from a sound table with the same
// fields. The header of `emptyTable` replaces the damaged one.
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

    // `password` is nullptr if the table isn't encrypted.
    TKarteiStoredRecords(std::span<const std::uint8_t> emptyTable,
                         std::span<const std::uint8_t> damagedTable,
                         const TKarteiPassword* password);

    // Returns a new data file with all sound and damaged records. Their new IDs begin with 1.
    // Records added later get IDs above the old table's last one. When you write the file, delete
    // the table's old index file.
    const TBytes& File() const { return FFile; }

    int SoundCount() const { return FCount - static_cast<int>(FDamaged.size()); }
    // The IDs of the records whose checksum is wrong.
    const std::unordered_set<int>& Damaged() const { return FDamaged; }
    // The number of records before the damage, as far as it can be determined.
    int FormerCount() const { return FFormerCount; }

private:
    struct TSlot {
        std::span<std::uint8_t> Bytes;
        TKarteiRecordHeader Header;
        bool IsBlank = false;
        bool IsSound = false;
    };

    std::vector<TSlot> ReadSlots(TBytes& records, const TKarteiPassword* password) const;
    void BuildDataFile(const std::vector<TSlot>& slots, const TKarteiDataHeader& damagedHeader,
                       const TKarteiPassword* password);
    void ComputeFormerCount(const std::vector<TSlot>& slots,
                            const TKarteiDataHeader& damagedHeader);
    bool HasSameLayout(const TKarteiDataHeader& header) const;

    TKarteiDataHeader FHeader; // of the new file
    TBytes FFile;
    int FCount = 0;
    std::unordered_set<int> FDamaged;
    int FFormerCount = 0;
};

// Returns how many records of a data file are damaged or missing, -1 if its fields are damaged too.
int CountDamagedRecords(std::span<const std::uint8_t> file, const TKarteiPassword* password);

} // namespace kartei
