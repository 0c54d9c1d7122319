#include "base/SystemCalls.h"

#include <gtest/gtest.h>

#include <chrono>
#include <thread>

TEST(SystemCalls, TheUptimeAdvancesWithTheTime) {
    const std::int64_t before = SystemUptime();
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    const std::int64_t passed = SystemUptime() - before;
    EXPECT_GE(passed, 80); // Windows counts in steps of 16 ms
    EXPECT_LT(passed, 10'000);
}
