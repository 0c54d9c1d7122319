// Runs an action when the scope is left, and ignores its exceptions.
//
// On success, call Run() instead, which passes on exceptions.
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
            // Ignores the exception, since a destructor must not throw.
        }
    }
    TKarteiScopeGuard(const TKarteiScopeGuard&) = delete;
    TKarteiScopeGuard& operator=(const TKarteiScopeGuard&) = delete;

    void Run() {
        if (std::exchange(FArmed, false)) FAction();
    }
    void Dismiss() { FArmed = false; } // the action won't run

private:
    TAction FAction;
    bool FArmed = true;
};

} // namespace kartei
