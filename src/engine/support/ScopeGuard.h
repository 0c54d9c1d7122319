// Gives something back when the scope is left, on whatever way.
//
// The way out that went well calls Run, which lets a failure through; on all others the guard acts
// by itself and keeps its own failure quiet. Guards act in the reverse order of their making.
#pragma once

#include <utility>

namespace kartei {

template <class TAction>
class TKarteiScopeGuard {
public:
    explicit TKarteiScopeGuard(TAction action) : FAction(std::move(action)) {}
    ~TKarteiScopeGuard() {
        if (!FArmed) return;
        try {
            FAction();
        } catch (...) {
            // The exception that brought us here says more.
        }
    }
    TKarteiScopeGuard(const TKarteiScopeGuard&) = delete;
    TKarteiScopeGuard& operator=(const TKarteiScopeGuard&) = delete;

    void Run() {
        if (std::exchange(FArmed, false)) FAction();
    }
    void Dismiss() { FArmed = false; } // what was taken stays taken

private:
    TAction FAction;
    bool FArmed = true;
};

} // namespace kartei
