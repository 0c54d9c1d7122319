// The columns in which the browser and the list show the punches of stations with their runners.
#pragma once

#include "finish/protocol/ChipHolders.h"
#include "finish/stations/StationPunches.h"
#include "framework/grid/GridView.h"

namespace PunchRow {
constexpr auto IdNr = "IdNr";
constexpr auto Name = "Name";
constexpr auto Vorname = "Vorname";
constexpr auto Boardnumber = "Boardnumber";
constexpr auto TeilnstIdNr = "TeilnstIdNr"; // Null when the chip is nobody's
constexpr std::array Times{"WKZeit", "Start", "Ziel"};
} // namespace PunchRow

std::vector<TGridColumnDef> PunchRowColumns();
void SetUpPunchRowTexts(TZNGridView& view); // that has them
QVariantList PunchRowCells(const TStationPunch& punch,
                           const TChipHolders& holders); // in their order

void ShowAsStationMode(TZNGridColumn& column); // it holds a ModeId
