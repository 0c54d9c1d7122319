// Calls a handler again and again on a thread of its own.
//
// Every change of the settings ends that thread, waiting for a handler that is running, and starts
// another. So a handler must not change its own timer.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

namespace kartei {

class TKarteiTimerThread;

class TKarteiThreadTimer {
public:
    TKarteiThreadTimer();
    ~TKarteiThreadTimer();

    std::uint32_t Interval() const { return FInterval; } // milliseconds
    bool Enabled() const { return FEnabled; }
    void SetInterval(std::uint32_t interval); // 0 stops it
    void SetEnabled(bool enabled);
    void SetOnTimer(std::function<void()> onTimer);

private:
    void Restart();

    std::uint32_t FInterval = 1000;
    bool FEnabled = false;
    std::function<void()> FOnTimer;
    std::unique_ptr<TKarteiTimerThread> FThread; // while it runs
};

} // namespace kartei
