// An event that a control reports to its window: "button->OnClick = [this] { … };"
#pragma once

#include <functional>

// Holds one handler, which may replace itself or delete the control while it runs. If the handler
// throws, the exception reaches the code that caused the event. If Qt caused the event, the
// exception reaches the error handler (Guard.h).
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
