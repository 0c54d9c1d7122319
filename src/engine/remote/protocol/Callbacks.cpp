/*
 * Carries the engine's events across the connection while a request runs. On the server, the
 * handlers from BuildCallbacksToClient() pack their arguments and send them. On the client,
 * ServeCallback() unpacks them in the same order, calls the real handler and packs the answer,
 * which the server's handler then reads. The two functions mirror each other, so a value added to
 * one needs its counterpart at the same place in the other.
 */
#include "engine/remote/protocol/Callbacks.h"

namespace kartei {

namespace {

using TPercent = std::uint16_t;

template <class... T>
std::optional<TKarteiUnpacker> Send(const TKarteiCallbackSender& send, TKarteiCallbackType type,
                                    const T&... values) {
    return send(type, [&](TKarteiPacker& out) { out.Pack(values...); });
}

bool AnswerOrDefault(bool defaultAnswer, std::optional<TKarteiUnpacker> answer) {
    return answer ? answer->Get<bool>() : defaultAnswer;
}

// Passes the values on as lvalues, so a handler can change abort or proceed and the caller then
// packs the new value.
template <class THandler, class... T>
void CallHandler(const THandler& handler, T&&... values) {
    if (handler) handler(values...);
}

} // namespace

TKarteiCallbacks BuildCallbacksToClient(const TKarteiCallbackSender& send) {
    TKarteiCallbacks callbacks;
    // The handlers copy send, because they are called after this function has returned.
    callbacks.OnPassword = [send] { return AnswerOrDefault(false, Send(send, cbPassword)); };
    callbacks.OnProgress = [send](int percent) { Send(send, cbProgress, TPercent(percent)); };
    callbacks.OnAbortProgress = [send](int percent, bool& abort) {
        // The present value of abort is sent along, so that a client without a handler can return
        // it.
        abort = AnswerOrDefault(true, Send(send, cbAbortProgress, TPercent(percent), abort));
    };
    callbacks.OnSteppedProgress = [send](const std::string& step, int percent) {
        Send(send, cbSteppedProgress, step, TPercent(percent));
    };
    callbacks.OnLog = [send](const std::string& message) { Send(send, cbLog, message); };
    callbacks.OnDataLost = [send](TDataLossCause cause, const std::string& context, bool& proceed,
                                  bool& stopAsking) {
        auto answer = Send(send, cbDataLost, cause, context, proceed, stopAsking);
        // Set after sending, so the client still sees the server's suggestion, but no answer means
        // no. stopAsking then keeps its value.
        proceed = false;
        if (answer) answer->Unpack(proceed, stopAsking);
    };
    callbacks.OnProcedureProgress = [send](const std::string& status, int percent, bool& abort) {
        abort = AnswerOrDefault(true,
                                Send(send, cbProcedureProgress, status, TPercent(percent), abort));
    };
    callbacks.OnFilter = [send](const TKarteiFilterQuestion& question) {
        return AnswerOrDefault(false, Send(send, cbFilter, question));
    };
    callbacks.OnCacheError = [send](TKarteiCacheConflict& conflict) {
        auto answer = Send(send, cbCacheError, conflict, conflict.ErrorCode);
        if (!answer) return crFail;
        const auto response = answer->Get<TKarteiCacheResponse>();
        // The record is optional in the answer. Reading into a span fills the existing buffer, so
        // Record keeps its size.
        if (answer->RemainingSize() > 0) answer->Unpack(std::span(conflict.Record));
        return response;
    };
    return callbacks;
}

bool ServeCallback(const TKarteiCallbacks& callbacks, TKarteiCallbackType type, TKarteiUnpacker& in,
                   TKarteiPacker& answer) {
    std::string text;
    TPercent percent = 0;
    bool abort = false;
    switch (type) {
    case cbPassword:
        answer.Pack(callbacks.OnPassword && callbacks.OnPassword());
        return true;
    case cbProgress:
        CallHandler(callbacks.OnProgress, in.Get<TPercent>());
        return true;
    case cbAbortProgress:
        in.Unpack(percent, abort);
        CallHandler(callbacks.OnAbortProgress, percent, abort);
        answer.Pack(abort);
        return true;
    case cbSteppedProgress:
        in.Unpack(text, percent);
        CallHandler(callbacks.OnSteppedProgress, text, percent);
        return true;
    case cbLog:
        CallHandler(callbacks.OnLog, in.Get<std::string>());
        return true;
    case cbDataLost: {
        auto [cause, context, proceed, stopAsking] =
            in.Get<TDataLossCause, std::string, bool, bool>();
        CallHandler(callbacks.OnDataLost, cause, context, proceed, stopAsking);
        answer.Pack(proceed, stopAsking);
        return true;
    }
    case cbProcedureProgress:
        in.Unpack(text, percent, abort);
        CallHandler(callbacks.OnProcedureProgress, text, percent, abort);
        answer.Pack(abort);
        return true;
    case cbFilter:
        // Without a handler, the question isn't even unpacked.
        answer.Pack(callbacks.OnFilter && callbacks.OnFilter(in.Get<TKarteiFilterQuestion>()));
        return true;
    case cbCacheError: {
        auto conflict = in.Get<TKarteiCacheConflict>();
        // ErrorCode isn't among the conflict's items. If the server left it out, it remains
        // KARTEI_REMOTEUNKNOWN.
        if (in.RemainingSize() > 0) in.Unpack(conflict.ErrorCode);
        answer.Pack(callbacks.OnCacheError ? callbacks.OnCacheError(conflict) : crFail);
        // Follows the response, where the server's OnCacheError looks for it, whether or not the
        // handler changed it.
        answer.Pack(conflict.Record);
        return true;
    }
    default:
        return false;
    }
}

} // namespace kartei
