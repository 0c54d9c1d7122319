// Ties the order of a grid to an index of its table.
#pragma once

#include "tables/engine/KarteiTable.h"

class TZNGridView;

bool HasSortIndex(const QString& field); // of the archive's runners

// The view's first sort column decides: view and table are sorted by it when the table has an index
// for it. Otherwise nothing changes.
void SortGridByIndex(TZNGridView& view, TKarteiTable& table);

// Goes to the record nearest to what people typed, in the table's present order. By class and club
// it is their names that count.
void LocateByIndexText(const QString& text, TKarteiTable& table, TKarteiTable& katDB,
                       TKarteiTable& clubDB);
