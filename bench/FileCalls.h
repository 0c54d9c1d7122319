// Counts the process's calls that read, write, lock, flush or measure open files. On a share, each
// one is a round trip.
//
// QV_FLUSH_MS=20 simulates a slow disk on which each flush takes 20 ms. Flushes of several threads
// run in parallel.
#pragma once

#include <cstdint>

std::int64_t FileCallCount();
