// Whether an index has the keys of all records, and its pages hang together. Nothing here raises
// for a damaged one.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// The blocks that are in the file. A damaged header can claim any number.
int BlocksInFile(const TKarteiBufferedFile& file);

// From the root down, the key leads to the record.
bool VerifyKeyEntry(TKarteiCursor& cursor, int indexPos, const std::uint8_t* key, int recordNumber);
// The tree has so many keys, and each page the keys that the one above says.
bool VerifyIndex(TKarteiCursor& cursor, int indexPos, int expectedCount);
// The same, and its pages are linked as walks and changes need it.
bool IsSoundIndex(TKarteiCursor& cursor, int indexPos, int keyCount);
// No index uses a page that passes for free.
bool AreFreePagesFree(TKarteiIndexFile& file);

} // namespace kartei
