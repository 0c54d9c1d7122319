// Cached updates: changes are collected in a private copy of the table, and applied together. The
// copy is a temporary table in memory, in a session of its own, outside of the table's locks and
// transactions.
//
// Records in the copy keep the number, ID and hash that they had in the table; new records have the
// number 0. A record's status is the kind of its change.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Returns the private copy. The first call creates and fills it; closing the cursor deletes it.
TKarteiCursor& GetCachedUpdatesCursor(TKarteiCursor& cursor);
void PopulateCachedUpdates(TKarteiCursor& cursor); // reloads it without the changes
// Applies the changes and leaves the copy unchanged. Passes each conflict to destCursor's
// OnCacheError.
void ApplyCachedUpdatesToCursor(TKarteiCursor& copy, TKarteiCursor& destCursor);

} // namespace kartei
