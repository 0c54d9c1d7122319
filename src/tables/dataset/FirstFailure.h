// Runs steps that must all be executed, even if one of them throws. Raise() rethrows the first
// exception.
#pragma once

#include <exception>
#include <utility>

class TFirstFailure {
public:
    template <class TStep>
    void Try(TStep step) {
        try {
            step();
        } catch (...) {
            if (!failure_) failure_ = std::current_exception();
        }
    }
    void Raise() {
        if (failure_) std::rethrow_exception(std::exchange(failure_, nullptr));
    }

private:
    std::exception_ptr failure_;
};
