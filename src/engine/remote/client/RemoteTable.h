// What the cursors of a remote session know together about one table on the server.
#pragma once

#include "engine/remote/protocol/CursorItems.h"

#include <set>

namespace kartei {

struct TKarteiRemoteTable {
    std::optional<TKarteiTableImage> Image; // as the server sent it last
    int UseCount = 0;
    unsigned Changes = 0; // a difference means that what was read of it may be out of date

    // The locks themselves are the server's.
    std::set<int> RecordLocks;
    bool TableLock = false;
};

} // namespace kartei
