// While an object of this class exists, its thread waits at most `limit` for each lock, whatever
// the settings are. Each lock is tried at least once. If there are several objects, the newest one
// counts.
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
