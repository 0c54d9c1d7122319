// Keeps exceptions out of Qt. An exception that passes through Qt would leave Qt's state
// inconsistent or end the program.
//
// So all program code that Qt calls is guarded. EAbort, the silent abort, ends the action without a
// message. Any other exception goes to the program's error handler. Then Qt continues. Connect
// signals with Connect(), post later calls with PostCall(), and derive controls from TGuarded
// (GuardedWidget.h), which guards their event handlers.
//
// An abort therefore ends only the handler that Qt has called, not the program code that caused the
// event. Code that moves the focus must check afterwards whether the focus has really moved.
#pragma once

#include <QObject>
#include <QString>
#include <QTimer>

#include <concepts>
#include <exception>
#include <functional>

// Gets every exception except silent aborts. While the handler runs, for example with an open
// message box, further errors are only written to the log. Without a handler, all errors are only
// written there.
using TErrorHandler = std::function<void(std::exception_ptr error)>;
void SetErrorHandler(TErrorHandler handler);
QString ErrorText(std::exception_ptr error); // the text for the user

// Handles the current exception. Call it in a catch block.
void HandleException() noexcept;

// Runs the code. Returns false if it has thrown an exception.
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

// Wraps a handler so that Qt can call it. The handler may take fewer arguments than the signal has.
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

// Connects a signal with a guarded handler. Use it for all signals. The connection ends when
// `context` is deleted; this is usually the window that the handler uses.
template <class Sender, class Signal, class Handler>
QMetaObject::Connection Connect(const Sender* sender, Signal signal, const QObject* context,
                                Handler handler, Qt::ConnectionType type = Qt::AutoConnection) {
    return QObject::connect(sender, signal, context, TGuardedHandler<Handler>(std::move(handler)),
                            type);
}

// Runs the code later on the context's thread, after the events that are waiting now. If the
// context is deleted before, the code doesn't run. Worker threads report their results with it.
void PostCall(QObject* context, std::function<void()> code);
void PostCallAfter(QObject* context, int milliseconds, std::function<void()> code);
