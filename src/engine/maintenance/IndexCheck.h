// Checks indexes. If one is damaged, the functions return false instead of throwing errors.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

// Computes the number of blocks from the file's size, since the header may be damaged.
int BlocksInFile(const TKarteiBufferedFile& file);

// Returns whether the key leads from the root to the record.
bool VerifyKeyEntry(TKarteiCursor& cursor, int indexPos, const std::uint8_t* key, int recordNumber);
// Returns whether the tree has expectedCount keys, and each page as many keys as its parent page
// states.
bool VerifyIndex(TKarteiCursor& cursor, int indexPos, int expectedCount);
// Like VerifyIndex, but also checks the links between neighbouring pages.
bool VerifyIndexAndPageLinks(TKarteiCursor& cursor, int indexPos, int keyCount);
// Returns whether the list of free pages has only pages that no index uses.
bool IsFreePageListValid(TKarteiIndexFile& file);

} // namespace kartei
