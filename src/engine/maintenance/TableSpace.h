// What the indexes and BLOBs of a table take.
#pragma once

#include "engine/cursor/Cursor.h"

namespace kartei {

struct TKarteiIndexSpace {
    int InternalCount = 0; // pages, as ExternalCount; spaces are bytes
    int InternalSpace = 0;
    int ExternalCount = 0;
    int ExternalSpace = 0;
    int KeyCount = 0;
};
TKarteiIndexSpace GetIndexSpaceStats(TKarteiCursor& cursor, int indexPos);
TKarteiIndexSpace GetIndexFreeSpaceStats(TKarteiCursor& cursor, int indexPos);
std::string DumpIndex(TKarteiCursor& cursor, int indexPos); // all its keys, for people

std::int64_t GetBlobSpaceUsed(TKarteiCursor& cursor); // with the free blocks

} // namespace kartei
