// While an object of this class exists, its thread waits for no single lock longer than `limit`,
// whatever the settings of engine and session are. Each lock is tried at least once. If there are
// several objects, the newest counts.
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

    // Returns the time that the settings allow, or the limit if that is shorter.
    static TDuration Bounded(TDuration wait) { return std::min(wait, FLimit); }

private:
    static inline thread_local TDuration FLimit = None;
    const TDuration FOuter;
};

} // namespace kartei
