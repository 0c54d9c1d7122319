// While an object of this class exists, its thread waits for no single lock longer than `limit`,
// whatever the settings are. Each lock is tried at least once. Of several objects, only the newest
// is used.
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

    static TDuration Bounded(TDuration wait) { return std::min(wait, FLimit); }

private:
    static inline thread_local TDuration FLimit = None;
    const TDuration FOuter;
};

} // namespace kartei
