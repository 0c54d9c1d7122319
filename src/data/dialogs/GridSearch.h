// Sorts and searches a grid of the archive's runners by the indexes of their table.
#pragma once

#include "tables/engine/KarteiTable.h"

class TZNGridColumn;
class TZNGridView;

// Sorts view and table by the view's first sort column if the table has an index for it. Otherwise
// changes nothing.
void SortGridByIndex(TZNGridView& view, TKarteiTable& table);

// Sorts view and table by the view's first sort column. If the table has no index for it, sorts by
// name.
void SortGridByIndexOrName(TZNGridView& view, TKarteiTable& table);
// Call this after a click on the column's head. If the table has no index for the column, it only
// beeps.
void SortGridByColumn(TZNGridColumn& column, TKarteiTable& table);

// Moves to the record nearest to the typed text, in the table's present order. If the table is
// sorted by class or club, the text is compared with the names of these.
void LocateByIndexText(const QString& text, TKarteiTable& table, TKarteiTable& katDB,
                       TKarteiTable& clubDB);
