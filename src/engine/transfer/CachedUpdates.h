// Cached updates: changes are collected in a private copy of the table, and applied together. The
// copy is a temporary table in memory, in a session of its own, so that it takes no part in the
// locks and transactions of the table.
//
// Its records keep the number, ID and hash that they had in the table (a new one has the number 0),
// their status tells what has happened to them, and the place of a deleted one isn't used again.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Made and filled at first use; it goes when the cursor closes.
TKarteiCursor& GetCachedUpdatesCursor(TKarteiCursor& cursor);
void PopulateCachedUpdates(TKarteiCursor& cursor); // anew, without the changes
// The copy stays as it is. Each conflict goes to the table's OnCacheError.
void ApplyCachedUpdatesToCursor(TKarteiCursor& copy, TKarteiCursor& destCursor);

} // namespace kartei
