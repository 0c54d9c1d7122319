// Cached updates: changes are collected in a private copy of the table, and applied together. The
// copy is a temporary table in memory, outside of the table's locks and transactions.
//
// Records in the copy keep the number, ID and hash that they had in the table; new records have the
// number 0. A record's status is the kind of its change.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Returns the cursor's private copy of its records, which collects the changes. The first call
// creates it; closing the cursor deletes it.
TKarteiCursor& GetCachedUpdatesCursor(TKarteiCursor& cursor);
void PopulateCachedUpdates(TKarteiCursor& cursor); // reloads the copy from the table
// Applies the changes collected in `copy` to destCursor's table. `copy` keeps the changes. Passes
// each conflict to OnCacheError.
void ApplyCachedUpdatesToCursor(TKarteiCursor& copy, TKarteiCursor& destCursor);

} // namespace kartei
