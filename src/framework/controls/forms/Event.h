// An event that a control reports to its window: "button->OnClick = [this] { … };"
#pragma once

#include <functional>

// Holds one handler, which may replace itself or delete the control while it runs. Exceptions go to
// the code that causes the event, or to the error handler if Qt causes it (Guard.h).
template <class... Args>
class TEvent {
public:
    using Handler = std::function<void(Args...)>;

    TEvent& operator=(Handler handler) {
        handler_ = std::move(handler);
        return *this;
    }
    explicit operator bool() const { return static_cast<bool>(handler_); }
    void operator()(Args... args) const {
        if (Handler running = handler_) running(args...);
    }

private:
    Handler handler_;
};
