// While an object of this class exists, its thread stops waiting for locks when `giveUp` returns
// true. A server ends disconnected clients' requests this way. Each wait may still last half a
// second, so that a failed write gets the locks to undo itself. Of several objects, the newest is
// used.
#pragma once

#include <chrono>
#include <functional>

namespace kartei {

class TKarteiLockWaitCanceller {
public:
    using TTime = std::chrono::steady_clock::time_point;

    explicit TKarteiLockWaitCanceller(std::function<bool()> giveUp);
    ~TKarteiLockWaitCanceller();
    TKarteiLockWaitCanceller(const TKarteiLockWaitCanceller&) = delete;

    // Returns whether a wait that began at `start` must end now.
    static bool MustEndWait(TTime start);
    static bool Sleep(std::chrono::milliseconds pause, TTime start); // false: the wait must end

private:
    const std::function<bool()> FGiveUp;
    const TKarteiLockWaitCanceller* const FOuter;
};

} // namespace kartei
