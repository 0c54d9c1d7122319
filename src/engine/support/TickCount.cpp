#include "engine/support/TickCount.h"

#include <chrono>
#include <thread>

#ifdef _WIN32
#include <windows.h>
#endif

namespace kartei {

std::uint32_t SysTickCount() {
    const auto sinceStart = std::chrono::steady_clock::now().time_since_epoch();
    return static_cast<std::uint32_t>(
        std::chrono::duration_cast<std::chrono::milliseconds>(sinceStart).count());
}

void SysYield() {
#ifdef _WIN32
    if (!SwitchToThread()) Sleep(0);
#else
    // A plain yield returns at once when nobody else is ready, and the loop would keep a processor
    // busy for as long as another PC holds its lock.
    std::this_thread::sleep_for(std::chrono::microseconds(50));
#endif
}

} // namespace kartei
