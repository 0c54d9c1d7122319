// While one exists, this thread waits for no single lock longer than it says, whatever engine and
// session are set to. Each lock is tried at least once. The innermost one holds.
#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

namespace kartei {

class TKarteiLockWaitLimit {
public:
    using TDuration = std::chrono::milliseconds;
    static constexpr TDuration None = TDuration::max();

    explicit TKarteiLockWaitLimit(TDuration limit) : FOuter(std::exchange(FLimit, limit)) {}
    ~TKarteiLockWaitLimit() { FLimit = FOuter; }
    TKarteiLockWaitLimit(const TKarteiLockWaitLimit&) = delete;

    // What is left of the wait that the settings ask for.
    static TDuration Bounded(TDuration wait) { return std::min(wait, FLimit); }

private:
    static inline thread_local TDuration FLimit = None;
    const TDuration FOuter;
};

} // namespace kartei
