// Whether the pages of a table's index file hang together. Each record's own key is the business of
// TKarteiCursor::VerifyKeyEntry.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// The blocks that are in the file. A damaged header can claim any number.
int BlocksInFile(const TKarteiBufferedFile& file);

// The tree has so many keys, and its pages are linked as walks and changes need it.
bool IsSoundIndex(TKarteiCursor& cursor, int indexPos, int keyCount);
// No index uses a page that passes for free.
bool AreFreePagesFree(TKarteiIndexFile& file);

} // namespace kartei
