// No exception may pass through Qt: it would leave Qt's own state half done or end the program.
//
// So whatever Qt calls enters program code here: a silent abort ends the action without a word, any
// other exception goes to the program's error handler, and Qt goes on. Handlers of signals are
// connected with Connect, later calls posted with PostCall, and event overrides of controls lie
// behind TGuarded (GuardedWidget.h).
//
// An abort therefore ends at the handler that Qt called, not in the program code outside it. Code
// that moves the focus asks afterwards whether it moved.
#pragma once

#include <QObject>
#include <QString>
#include <QTimer>

#include <concepts>
#include <exception>
#include <functional>

// Gets every error that is no silent abort. While it runs, say with a message box open, further
// errors only go to the log. Without a handler all of them do.
using TErrorHandler = std::function<void(std::exception_ptr error)>;
void SetErrorHandler(TErrorHandler handler);
QString ErrorText(std::exception_ptr error); // what it says to people

// For a catch block: deals with the exception that is being handled.
void HandleException() noexcept;

// Runs the code; false when it raised.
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

// A handler as Qt may call it. Like any it may take fewer arguments than the signal has.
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

// The one way to connect a signal. The handler dies with its context, usually the window it uses.
template <class Sender, class Signal, class Handler>
QMetaObject::Connection Connect(const Sender* sender, Signal signal, const QObject* context,
                                Handler handler, Qt::ConnectionType type = Qt::AutoConnection) {
    return QObject::connect(sender, signal, context, TGuardedHandler<Handler>(std::move(handler)),
                            type);
}

// Runs the code on the context's thread once the events that wait now have been dealt with; not at
// all when the context is gone by then. Worker threads report back with it.
void PostCall(QObject* context, std::function<void()> code);
void PostCallAfter(QObject* context, int milliseconds, std::function<void()> code);
