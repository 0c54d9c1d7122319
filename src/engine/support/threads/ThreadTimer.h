// Calls a handler at regular intervals on a thread of its own.
//
// Each change of the settings waits until a running handler ends, so a handler must not change its
// own timer.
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
    void SetInterval(std::uint32_t interval); // 0 stops the timer
    void SetEnabled(bool enabled);
    void SetOnTimer(std::function<void()> onTimer);

private:
    void Restart();

    std::uint32_t FInterval = 1000;
    bool FEnabled = false;
    std::function<void()> FOnTimer;
    std::unique_ptr<TKarteiTimerThread> FThread; // nullptr while the timer is off
};

} // namespace kartei
