// How often this process has read, written, locked, flushed or measured an open file. On a share
// each such call is a round trip.
#pragma once

#include <cstdint>

std::int64_t FileCallCount();
