// Records to and from a block of memory. Its bytes: transfer/TableStream.h.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// The records that the cursor shows; it doesn't move.
TKarteiBytes SaveToStream(TKarteiCursor& cursor, TKarteiStreamMode mode = smPlain);
// Starts no transaction: the records before a failure stay. Errors name the number of the record as
// the line, and that of the byte as the column.
void LoadFromStream(TKarteiCursor& cursor, std::span<const std::uint8_t> source,
                    TKarteiStreamMode mode = smPlain);

} // namespace kartei
