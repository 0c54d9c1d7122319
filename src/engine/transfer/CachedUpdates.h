// Cached updates: changes are collected in a private copy of the table, and applied together. The
// copy is a temporary table in memory, in a session of its own, so that it takes no part in the
// locks and transactions of the table.
//
// Records in the copy keep the number, ID and hash that they had in the table. New records have the
// number 0. The status of a record says how it was changed. The slot of a deleted record isn't used
// again.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Returns the private copy, which is created and filled at the first call. It is deleted when the
// cursor closes.
TKarteiCursor& GetCachedUpdatesCursor(TKarteiCursor& cursor);
void PopulateCachedUpdates(TKarteiCursor& cursor); // reloads it without the changes
// Applies the changes and leaves the copy as it is. Passes each conflict to destCursor's
// OnCacheError.
void ApplyCachedUpdatesToCursor(TKarteiCursor& copy, TKarteiCursor& destCursor);

} // namespace kartei
