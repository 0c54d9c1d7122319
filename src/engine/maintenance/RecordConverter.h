// Converts the records of a table to its new structure. Fields correspond by number, even if their
// name, type and position have changed.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/maintenance/DataLoss.h"

#include <vector>

namespace kartei {

class TKarteiRecordConverter {
public:
    // newTable must have AlteringStructure set, so that it finds fields by number.
    TKarteiRecordConverter(TKarteiCursor& oldTable, TKarteiCursor& newTable,
                           TKarteiDataLoss& losses);

    // Returns false if data would be lost and OnDataLost refuses that. The new record has the old
    // one's ID, and its BLOBs are open in the new table's cursor.
    bool ConvertAndConfirmLosses(const std::uint8_t* oldRecord, std::uint8_t* newRecord);

private:
    struct TFieldPair {
        TKarteiFieldDefinition Old;
        const TKarteiFieldDefinition* New; // null: the field is dropped
    };
    enum TFate { Kept, Cut, Lost };

    bool ConvertFieldAndConfirmLoss(const TFieldPair& pair, const std::uint8_t* oldRecord,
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
