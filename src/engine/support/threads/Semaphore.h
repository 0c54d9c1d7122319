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

// Signal() wakes one waiting thread. If no thread is waiting, one signal is kept for the next
// thread that waits.
class TKarteiEvent {
public:
    void Signal() { FSignal.Release(); }
    bool WaitFor(std::uint32_t timeout) { return FSignal.WaitFor(timeout); }

private:
    TKarteiSemaphore FSignal{0, 1};
};

} // namespace kartei
