// Functions that measure short times and wait.
#pragma once

#include <cstdint>

namespace kartei {

inline constexpr std::uint32_t WaitForever = UINT32_MAX;

// Returns the milliseconds since the system was started. Use it only for differences, since it
// restarts at 0 after 49 days.
std::uint32_t SysTickCount();
constexpr std::uint32_t TickDifference(std::uint32_t start, std::uint32_t stop) {
    return stop - start;
}

// Lets other threads run. Call it in loops that retry until something is free.
void SysYield();

} // namespace kartei
