// The data about a table on the server that all cursors of a remote session share.
#pragma once

#include "engine/remote/protocol/CursorItems.h"

#include <set>

namespace kartei {

struct TKarteiRemoteTable {
    std::optional<TKarteiTableImage> Image; // as the server sent it last
    int UseCount = 0;
    unsigned Changes = 0; // grows with each change; data that were read before may be outdated

    // The locks that this session has on the server.
    std::set<int> RecordLocks;
    bool TableLock = false;
};

} // namespace kartei
