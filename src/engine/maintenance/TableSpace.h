// Measures the space that the indexes and BLOBs of a table use.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

struct TKarteiIndexSpace {
    int InternalCount = 0; // inner pages
    int InternalSpace = 0; // bytes
    int ExternalCount = 0; // leaves
    int ExternalSpace = 0; // bytes
    int KeyCount = 0;
};
TKarteiIndexSpace GetIndexSpaceStats(TKarteiCursor& cursor, int indexPos);
TKarteiIndexSpace GetIndexFreeSpaceStats(TKarteiCursor& cursor, int indexPos);
std::string DumpIndex(TKarteiCursor& cursor, int indexPos); // all keys as readable text

std::int64_t GetBlobSpaceUsed(TKarteiCursor& cursor); // bytes, with the free blocks

} // namespace kartei
