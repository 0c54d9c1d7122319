// Keeps exceptions out of Qt, where they would leave an inconsistent state or end the program.
//
// All program code that Qt calls is guarded: EAbort ends the action without a message, and any
// other exception goes to the program's error handler. Connect signals with Connect(), post later
// calls with PostCall(), and derive controls from TGuarded (GuardedWidget.h).
//
// EAbort ends only the event handler that throws it, not the code that caused the event. For
// example, a handler may refuse the focus, so code must check the focus after moving it.
#pragma once

#include <QObject>
#include <QString>
#include <QTimer>

#include <concepts>
#include <exception>
#include <functional>

// Gets every exception except silent aborts. Errors are logged instead if there is no handler, or
// it is still running, for example with an open message box.
using TErrorHandler = std::function<void(std::exception_ptr error)>;
void SetErrorHandler(TErrorHandler handler);
QString ErrorText(std::exception_ptr error); // the text for the user

// Handles the current exception. Call it in a catch block.
void HandleException() noexcept;

// Runs the code. Returns false if it throws.
template <std::invocable Code>
bool Guarded(Code&& code) noexcept {
    try {
        code();
        return true;
    } catch (...) {
        HandleException();
        return false;
    }
}

// Calls a handler within Guarded(). `requires` tells Qt how many arguments the handler takes.
template <class Handler>
class TGuardedHandler {
public:
    explicit TGuardedHandler(Handler handler) : handler_(std::move(handler)) {}

    template <class... Args>
    requires std::invocable<Handler&, Args...>
    void operator()(Args... args) {
        Guarded([&] { handler_(std::forward<Args>(args)...); });
    }

private:
    Handler handler_;
};

// Connects a signal with a guarded handler until `context` is deleted, which is usually the window
// that the handler uses.
template <class Sender, class Signal, class Handler>
QMetaObject::Connection Connect(const Sender* sender, Signal signal, const QObject* context,
                                Handler handler, Qt::ConnectionType type = Qt::AutoConnection) {
    return QObject::connect(sender, signal, context, TGuardedHandler<Handler>(std::move(handler)),
                            type);
}

// Runs the code on the context's thread, after the events that are waiting now. If the context is
// deleted before, the code doesn't run.
void PostCall(QObject* context, std::function<void()> code);
void PostCallAfter(QObject* context, int milliseconds, std::function<void()> code);
