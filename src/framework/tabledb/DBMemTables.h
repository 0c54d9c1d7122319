// Tables in memory that a window has for itself. Others can open them too, by their name.
//
//     CreateMemTable(MemDB);  // with the fields and indexes that it defines
//     OpenTable(MemDB);
//     …
//     DeleteMemTable(MemDB);  // when the window closes
#pragma once

#include "tables/engine/KarteiTable.h"

// The pattern with the lowest number for %1 with which no table exists in memory. Names are used
// again, since the engine remembers each one until the program ends, and has room for some thousand.
QString UnusedMemTableName(const QString& pattern);

// The table's name gets a number that no other such table has.
void CreateMemTable(TKarteiTable& table);
void DeleteMemTable(TKarteiTable& table); // closes it; raises when it isn't there
