// Tells whether a table has changed since its records were read:
//
//     table.Refresh();
//     mark = ChangeMark(table);                // before the first record is read
//     … read it
//     table.Refresh();                         // some time later: one short file call
//     if (ChangeMark(table) == mark) …         // nobody has changed it, on any PC
//
// Closing the table invalidates its marks, since another table may replace it.
#pragma once

#include <array>

class TKarteiTable;

using TChangeMark = std::array<int, 4>;

// Returns a mark that changes with the table, which must be open. If the table is on a server or
// its files are read-only, each call returns a different mark.
TChangeMark ChangeMark(const TKarteiTable& table);
