// What the cursors of a remote session share about one table on the server.
#pragma once

#include "engine/remote/protocol/CursorItems.h"

#include <set>

namespace kartei {

struct TKarteiRemoteTable {
    std::optional<TKarteiTableImage> Image; // as the server sent it last
    int UseCount = 0;
    unsigned Changes = 0; // if it has grown, data that were read earlier may be outdated

    // The locks that this session has on the server.
    std::set<int> RecordLocks;
    bool TableLock = false;
};

} // namespace kartei
