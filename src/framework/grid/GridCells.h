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
TGridCells SignedCells(int digits); // whole numbers that may be negative
TGridCells CurrencyCells();         // may be negative
TGridCells ZeitCells();             // competition times; the window sets their format
// Cells that show a text for the key of a record (GridLookup.h).
TGridCells LookupCells(TZNGridView& list, const QString& keyField, const QString& textField);
// Cells that offer fixed values, each with its untranslated text.
TGridCells ChoiceCells(const std::vector<std::pair<QVariant, QString>>& choices);
