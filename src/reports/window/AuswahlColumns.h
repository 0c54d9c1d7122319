// Columns for the selection grids of report windows.
#pragma once

#include "data/schema/FieldNames.h"
#include "framework/grid/GridColumn.h"

inline std::vector<TGridColumnDef> ClubColumns() {
    return {{Club::ClubNr, "Nr", 60},
            {Club::Abk, "", 90},
            {Club::Ort, "Vereinsname", 200},
            {Club::Nat, "", 50},
            {Club::ClubOrt, "Club_Location", 175},
            {Club::Region, "", 140}};
}

inline std::vector<TGridColumnDef> KatColumns() {
    return {{Kat::KatNr, "Nr", 60}, {Kat::KatKurz, "Kurz", 120}, {Kat::KatLang, "Lang", 220}};
}
