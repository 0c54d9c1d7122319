// A semaphore, and the event that wakes one waiting thread. Unlike a mutex, what one thread takes
// another may give back.
#pragma once

#include "engine/support/threads/TickCount.h"

#include <condition_variable>
#include <mutex>

namespace kartei {

class TKarteiSemaphore {
public:
    TKarteiSemaphore(int initialCount, int maxCount) : FCount(initialCount), FMaxCount(maxCount) {}

    void Release(); // never above the maximum
    // Milliseconds; a timeout of 0 tries once. False when it ran out.
    bool WaitFor(std::uint32_t timeout);

private:
    std::mutex FMutex;
    std::condition_variable FReleased;
    int FCount;
    const int FMaxCount;
};

// Signals that nobody waits for count as one, and the first to wait for it takes it.
class TKarteiEvent {
public:
    void Signal() { FSignal.Release(); }
    bool WaitFor(std::uint32_t timeout) { return FSignal.WaitFor(timeout); }

private:
    TKarteiSemaphore FSignal{0, 1};
};

} // namespace kartei
