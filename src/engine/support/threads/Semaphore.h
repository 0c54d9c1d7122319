// A semaphore, and an event that wakes one waiting thread. Unlike a mutex, a semaphore may be
// released by another thread than the one that acquired it.
#pragma once

#include "engine/support/threads/TickCount.h"

#include <condition_variable>
#include <mutex>

namespace kartei {

class TKarteiSemaphore {
public:
    TKarteiSemaphore(int initialCount, int maxCount) : FCount(initialCount), FMaxCount(maxCount) {}

    void Release(); // never above the maximum
    // Waits for `timeout` milliseconds; with 0 it tries once. Returns false if the time has run
    // out.
    bool WaitFor(std::uint32_t timeout);

private:
    std::mutex FMutex;
    std::condition_variable FReleased;
    int FCount;
    const int FMaxCount;
};

// Wakes one waiting thread, or else the next one that waits. Several signals before it waits count
// as one.
class TKarteiEvent {
public:
    void Signal() { FSignal.Release(); }
    bool WaitFor(std::uint32_t timeout) { return FSignal.WaitFor(timeout); }

private:
    TKarteiSemaphore FSignal{0, 1};
};

} // namespace kartei
