// Turns the records of a table into those of its new structure. A field goes on as the one with the
// same number, whatever its new name, type and place.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/maintenance/DataLoss.h"

#include <vector>

namespace kartei {

class TKarteiRecordConverter {
public:
    // The new table's cursor finds fields by their numbers (AlteringStructure).
    TKarteiRecordConverter(TKarteiCursor& oldTable, TKarteiCursor& newTable,
                           TKarteiDataLoss& losses);

    // The new record has the old one's ID. False when a loss isn't accepted. Its BLOBs are open for
    // the new table's cursor.
    bool Convert(const std::uint8_t* oldRecord, std::uint8_t* newRecord);

private:
    struct TFieldPair {
        TKarteiFieldDefinition Old;
        const TKarteiFieldDefinition* New; // null: the field is dropped
    };
    enum TFate { Kept, Cut, Lost };

    bool ConvertField(const TFieldPair& pair, const std::uint8_t* oldRecord,
                      std::uint8_t* newRecord);
    TFate ConvertBlob(const TFieldPair& pair, const std::uint8_t* oldRecord,
                      std::uint8_t* newRecord);
    TFate ConvertToBlob(const TFieldPair& pair, std::uint8_t* value, std::uint8_t* newRecord);
    TFate ConvertValue(const TKarteiFieldDefinition& from, std::uint8_t* value,
                       const TKarteiFieldDefinition& to) const;
    TFate ConvertToText(const TKarteiFieldDefinition& from, std::uint8_t* value,
                        std::size_t room) const;

    TKarteiCursor& FOldTable;
    TKarteiCursor& FNewTable;
    TKarteiDataLoss& FLosses;
    const int FLocaleID;
    std::vector<TFieldPair> FFields;
};

} // namespace kartei
