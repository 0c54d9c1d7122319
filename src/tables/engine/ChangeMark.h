// Tells whether a table has changed, for whoever keeps what he has made of its records:
//
//     table.Refresh();
//     mark = ChangeMark(table);                // before the first record is read
//     … read it
//     table.Refresh();                         // some time later: one short file call
//     if (ChangeMark(table) == mark) …         // nobody has changed it, on any PC
//
// Marks say nothing once the table was closed: another one may have come in its place.
#pragma once

#include <array>

class TKarteiTable;

using TChangeMark = std::array<int, 4>;

// Of an open table. Where changes can't be told, through a server or where the files can't be
// written, it is another one each time.
TChangeMark ChangeMark(const TKarteiTable& table);
