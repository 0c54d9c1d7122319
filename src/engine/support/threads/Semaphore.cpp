#include "engine/support/threads/Semaphore.h"

#include <chrono>

namespace kartei {

void TKarteiSemaphore::Release() {
    // Notifies while the mutex is locked, since the woken thread may delete the semaphore at once.
    const std::lock_guard lock(FMutex);
    if (FCount < FMaxCount) ++FCount;
    FReleased.notify_one();
}

bool TKarteiSemaphore::WaitFor(std::uint32_t timeout) {
    std::unique_lock lock(FMutex);
    const auto isFree = [this] { return FCount > 0; };
    if (timeout == WaitForever) {
        FReleased.wait(lock, isFree);
    } else if (!FReleased.wait_for(lock, std::chrono::milliseconds(timeout), isFree)) {
        return false;
    }
    --FCount;
    return true;
}

} // namespace kartei
