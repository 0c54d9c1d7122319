// How often this process has read, written, locked, flushed or measured an open file. On a share
// each such call is a round trip.
//
// QV_FLUSH_MS=20 makes the disk a slow one: each flush takes so long, and those of several threads
// take it side by side.
#pragma once

#include <cstdint>

std::int64_t FileCallCount();
