// Sorts and searches a grid of the archive's runners by the indexes of their table.
#pragma once

#include "tables/engine/KarteiTable.h"

class TZNGridColumn;
class TZNGridView;

// Sorts view and table by the view's first sort column if the table has an index for it.
void SortGridByIndex(TZNGridView& view, TKarteiTable& table);

// Like SortGridByIndex(), but sorts by name if the table has no index for the column.
void SortGridByIndexOrName(TZNGridView& view, TKarteiTable& table);
// Call this after a click on the column's head. Beeps if the table has no index for the column.
void SortGridByColumn(TZNGridColumn& column, TKarteiTable& table);

// Moves to the record nearest to the typed text, in the table's order. In a table sorted by class
// or club, the text is compared with their names.
void LocateByIndexText(const QString& text, TKarteiTable& table, TKarteiTable& katDB,
                       TKarteiTable& clubDB);
