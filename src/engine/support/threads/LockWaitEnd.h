// While one exists, this thread gives up waiting for locks once the function says so: a server's
// request whose client is gone. Short waits still come to their end, since taking a write back
// needs locks too. The innermost one holds.
#pragma once

#include <chrono>
#include <functional>

namespace kartei {

class TKarteiLockWaitEnd {
public:
    using TTime = std::chrono::steady_clock::time_point;

    explicit TKarteiLockWaitEnd(std::function<bool()> giveUp);
    ~TKarteiLockWaitEnd();
    TKarteiLockWaitEnd(const TKarteiLockWaitEnd&) = delete;

    // For a wait that began at that time.
    static bool Reached(TTime start);
    static bool Sleep(std::chrono::milliseconds pause, TTime start); // false when it is reached

private:
    const std::function<bool()> FGiveUp;
    const TKarteiLockWaitEnd* const FOuter;
};

} // namespace kartei
