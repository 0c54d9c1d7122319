// A semaphore, which any thread may release, and an event that wakes one waiting thread.
#pragma once

#include "engine/support/threads/TickCount.h"

#include <condition_variable>
#include <mutex>

namespace kartei {

class TKarteiSemaphore {
public:
    TKarteiSemaphore(int initialCount, int maxCount) : FCount(initialCount), FMaxCount(maxCount) {}

    void Release(); // never above the maximum
    // Returns false if the semaphore isn't free within `timeout` milliseconds.
    bool WaitFor(std::uint32_t timeout);

private:
    std::mutex FMutex;
    std::condition_variable FReleased;
    int FCount;
    const int FMaxCount;
};

// Signal() wakes one waiting thread. If none is waiting, the next thread that waits continues at
// once, however many signals there were.
class TKarteiEvent {
public:
    void Signal() { FSignal.Release(); }
    bool WaitFor(std::uint32_t timeout) { return FSignal.WaitFor(timeout); }

private:
    TKarteiSemaphore FSignal{0, 1};
};

} // namespace kartei
