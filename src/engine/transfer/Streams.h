// Writes records to memory, and reads them. For the format see transfer/TableStream.h.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Writes the records that the cursor shows, without moving it.
TKarteiBytes SaveToStream(TKarteiCursor& cursor, TKarteiStreamMode mode = smPlain);
// Adds the records of a stream to the table. Uses no transaction: if an error occurs, the earlier
// records stay. The line in errors is the record's number, the column the position in the stream.
void LoadFromStream(TKarteiCursor& cursor, std::span<const std::uint8_t> source,
                    TKarteiStreamMode mode = smPlain);

} // namespace kartei
