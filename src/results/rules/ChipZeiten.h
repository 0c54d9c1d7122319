// Tables in memory with a row for each runner: his time, and a column of three fields for each
// control. They are wide, so fill only the columns that are used; Null counts as no time.
#pragma once

#include "data/schema/FieldNames.h"
#include "tables/dataset/Dataset.h"

namespace ChipZeiten {
constexpr int MaxSpalten = 192;

constexpr auto IdNr = "IdNr";       // of the runner
constexpr auto LastPOK = "LastPOK"; // below 0: the row takes places at the controls
constexpr auto ncKen = "ncKen";
constexpr auto ImNotstart = "ImNotstart";
constexpr auto Start = "Start";
// Column 0
constexpr auto Zeit = "Zeit";
constexpr auto ZeitDiff = "ZeitDiff";
constexpr auto Pl = "Pl";
// Columns from 1
constexpr TNumberedField ChipZeit{"ChipZeit"};
constexpr TNumberedField ChipZeitDiff{"ChipZeitDiff"};
constexpr TNumberedField ChipPl{"ChipPl"};
} // namespace ChipZeiten

std::vector<TFieldDef> ChipZeitenFields();

// Place and difference of each row in that column. A row without a time, in column 0 with a result
// code, or at a control without LastPOK below 0, gets -1 and Zeit::Keine.
void RechneChipPlaetze(TDataSet& chipZeitenMemDB, int spalte);
