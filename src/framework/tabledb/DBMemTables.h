// Tables in memory for the use of a single window.
//
//     CreateMemTable(MemDB);  // with the fields and indexes that it defines
//     OpenTable(MemDB);
//     …
//     DeleteMemTable(MemDB);  // when the window closes
#pragma once

#include "tables/engine/KarteiTable.h"

// Returns the pattern with the lowest number for %1 that gives an unused name. Names are reused,
// since the engine has room for only some thousand.
QString UnusedMemTableName(const QString& pattern);

// Creates the table, with a unique number added to its name.
void CreateMemTable(TKarteiTable& table);
void DeleteMemTable(TKarteiTable& table); // closes the table; throws if it doesn't exist
