// Measuring and passing short times.
#pragma once

#include <cstdint>

namespace kartei {

// The longest wait there is; waiting routines take it as no limit.
inline constexpr std::uint32_t WaitForever = UINT32_MAX;

// Milliseconds since the system started. They begin again from 0 after 49 days, so take differences
// only.
std::uint32_t SysTickCount();
constexpr std::uint32_t TickDifference(std::uint32_t start, std::uint32_t stop) {
    return stop - start;
}

// Lets others run; for loops that try again until something is free.
void SysYield();

} // namespace kartei
