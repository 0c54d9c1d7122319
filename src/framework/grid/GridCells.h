// The kinds of cells that the definition of a column can name:
//
//     view.AddColumns({
//         {"StartNr", "Startnr", 65, cvShown, IntegerCells(6)},
//         {"KatNr", "Kategorie", 100, cvShown, LookupCells(*tvKatListe, "KatNr", "KatKurz")},
//         {"IstStartgeld", "Startgeld", 80, cvShown, CurrencyCells()},
//     });
#pragma once

#include "framework/grid/GridColumn.h"

TGridCells IntegerCells(int digits);
TGridCells SignedCells(int digits); // whole numbers, also below 0
TGridCells CurrencyCells();         // also below 0
TGridCells ZeitCells();             // competition times; the window sets their format
// Chosen from a list; see GridLookup.h.
TGridCells LookupCells(TZNGridView& list, const QString& keyField, const QString& textField);
// One of some values, each with its native text.
TGridCells ChoiceCells(const std::vector<std::pair<QVariant, QString>>& choices);
