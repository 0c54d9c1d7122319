// The grid columns in which several windows show punches of stations with their runners.
#pragma once

#include "finish/protocol/ChipHolders.h"
#include "finish/stations/StationPunches.h"
#include "framework/grid/GridView.h"

namespace PunchRow {
constexpr auto IdNr = "IdNr";
constexpr auto Name = "Name";
constexpr auto Vorname = "Vorname";
constexpr auto Boardnumber = "Boardnumber";
constexpr auto TeilnstIdNr = "TeilnstIdNr"; // Null if nobody is entered with the card
constexpr std::array Times{"WKZeit", "Start", "Ziel"};
} // namespace PunchRow

std::vector<TGridColumnDef> PunchRowColumns();
void SetUpPunchRowTexts(TZNGridView& view); // for a view with these columns
QVariantList PunchRowCells(const TStationPunch& punch,
                           const TChipHolders& holders); // in the order of the columns

void ShowAsStationMode(TZNGridColumn& column); // the column contains ModeIds
