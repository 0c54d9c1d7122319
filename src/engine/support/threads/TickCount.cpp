/*
 * Cuts the steady clock's milliseconds to 32 bits, so 4294967296 ms reads as 0, and yields to
 * other threads.
 */
#include "engine/support/threads/TickCount.h"

#include "base/SystemCalls.h"

#include <chrono>

namespace kartei {

std::uint32_t SysTickCount() {
    const auto sinceStart = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<std::uint32_t>(
        std::chrono::duration_cast<std::chrono::milliseconds>(sinceStart).count());
}

void SysYield() {
    YieldThread();
}

} // namespace kartei
