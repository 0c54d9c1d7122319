// What a control tells its window: "button->OnClick = [this] { … };"
#pragma once

#include <functional>

// Holds one handler. A handler may replace itself or delete the control that holds it while it
// runs. It is called from events that are guarded already, so its errors reach whoever caused the
// event in program code.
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
