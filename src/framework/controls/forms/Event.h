// An event that a control reports to its window: "button->OnClick = [this] { … };"
#pragma once

#include <functional>

// Holds one handler. While it runs, a handler may replace itself or delete the control that has the
// event. Exceptions aren't caught here: events from Qt are guarded already, and program code that
// causes an event gets the exceptions of its handler.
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
