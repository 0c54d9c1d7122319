// Ties the order of a grid of the archive's runners to an index of their table.
#pragma once

#include "tables/engine/KarteiTable.h"

class TZNGridColumn;
class TZNGridView;

// The view's first sort column decides: view and table are sorted by it when the table has an index
// for it. Otherwise nothing changes.
void SortGridByIndex(TZNGridView& view, TKarteiTable& table);

// The same, but an order for which the table has no index gives way to that of the names.
void SortGridByIndexOrName(TZNGridView& view, TKarteiTable& table);
// For a click on the column's head. Without an index for it, it beeps.
void SortGridByColumn(TZNGridColumn& column, TKarteiTable& table);

// Goes to the record nearest to what people typed, in the table's present order. By class and club
// it is their names that count.
void LocateByIndexText(const QString& text, TKarteiTable& table, TKarteiTable& katDB,
                       TKarteiTable& clubDB);
