/*
 * Runs the handler on a thread that sleeps on an event between calls. Changed settings replace
 * this thread, which keeps its own copies of the interval and handler and so needs no lock for
 * them.
 */
#include "engine/support/threads/ThreadTimer.h"

#include "engine/support/threads/Semaphore.h"
#include "engine/support/threads/Thread.h"

namespace kartei {

class TKarteiTimerThread final : public TKarteiThread {
public:
    TKarteiTimerThread(std::uint32_t interval, const std::function<void()>& onTimer)
        : FInterval(interval), FOnTimer(onTimer) {}
    // Stops here because the running thread still uses FWake and FOnTimer, which are gone when the
    // base destructor runs.
    ~TKarteiTimerThread() override { Stop(); }

    void Terminate() override {
        TKarteiThread::Terminate();
        FWake.Signal();
    }

protected:
    // The interval starts after the handler returns: with 1000 ms and a handler of 200 ms, calls
    // are 1200 ms apart.
    void Execute() override {
        while (!FWake.WaitFor(FInterval)) FOnTimer();
    }

private:
    const std::uint32_t FInterval;
    const std::function<void()> FOnTimer;
    TKarteiEvent FWake;
};

TKarteiThreadTimer::TKarteiThreadTimer() = default;
TKarteiThreadTimer::~TKarteiThreadTimer() = default;

void TKarteiThreadTimer::SetInterval(std::uint32_t interval) {
    if (std::exchange(FInterval, interval) != interval) Restart();
}

void TKarteiThreadTimer::SetEnabled(bool enabled) {
    if (std::exchange(FEnabled, enabled) != enabled) Restart();
}

void TKarteiThreadTimer::SetOnTimer(std::function<void()> onTimer) {
    FOnTimer = std::move(onTimer);
    Restart();
}

void TKarteiThreadTimer::Restart() {
    // Waits for the old thread first, so two handlers never overlap.
    FThread.reset();
    if (FInterval == 0 || !FEnabled || !FOnTimer) return;
    FThread = std::make_unique<TKarteiTimerThread>(FInterval, FOnTimer);
    FThread->Start();
}

} // namespace kartei
