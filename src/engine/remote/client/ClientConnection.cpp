/*
 * Turns requests into messages, moves them over the socket and turns the replies back. Open() must
 * come first, because it makes the codec that Send() and Receive() use. Both close the connection
 * unless they succeed, since after a broken transfer the next bytes couldn't be matched to a
 * message.
 */
#include "engine/remote/client/ClientConnection.h"

#include "base/Abort.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "engine/support/DateTime.h"
#include "engine/support/RequestCodes.h"
#include "engine/support/ScopeGuard.h"

namespace kartei {

void TKarteiClientConnection::Open(TTraceEventType kind) {
    // A reconnect makes a codec only if there is none yet.
    if (kind == teConnect || !FCodec) {
        const std::string& own = FSettings.EncryptPassword;
        FCodec.emplace(FSession.Engine(),
                       own.empty() ? FSession.Engine().RemoteEncryptPassword : own);
    }
    // A codec kept for a reconnect may still have encryption switched on from the last connection.
    FCodec->Encrypted = false;
    const std::uint32_t start = SysTickCount();
    FSocket.Open({FSettings.Host, FSettings.Address, FSettings.Service, FSettings.Port});
    // Set only once the socket is open. If opening throws, a later Close() traces no disconnect.
    FConnected = true;
    Trace({.EventType = kind}, start);
}

void TKarteiClientConnection::Close() {
    FSocket.Close();
    // Close() may run again on a closed connection, but the exchange lets only the first call
    // trace the disconnect.
    if (std::exchange(FConnected, false)) Trace({.EventType = teDisconnect}, SysTickCount());
}

void TKarteiClientConnection::CloseIfEnded() {
    if (FConnected && FSocket.WaitForData(0)) Close();
}

bool TKarteiClientConnection::Send(std::uint16_t code, const TKarteiPacker& body) {
    // Set anew for each message, so a changed setting applies from the next one.
    FCodec->Compression = std::clamp(FSettings.Compression, 0, 9);
    const TKarteiBytes bytes = FCodec->EncodeMessage(code, body.Body());
    const std::uint32_t start = SysTickCount();
    // Covers both ways of failing: the return of false and an exception from a progress handler.
    TKarteiScopeGuard close([this] { Close(); });
    if (!SendMessageBytes(FSocket, bytes, ProgressOf(FEvents.OnSend))) return false;
    close.Dismiss();
    if (FSettings.Tracing) {
        Trace({.EventType = teRequest,
               .RemoteRequestID = code,
               .RemoteRequestName = TranslateRequestConstant(code),
               .RemoteRequestSize = static_cast<std::int32_t>(bytes.size())},
              start);
    }
    return true;
}

std::optional<TKarteiMessage> TKarteiClientConnection::Receive(std::size_t maxSize) {
    const std::uint32_t start = SysTickCount();
    // Seconds become milliseconds. The upper limit of 65535 gives 65,535,000, which still fits in
    // 32 bits.
    std::uint32_t timeout = std::clamp(FSettings.TimeOut, 0, UINT16_MAX) * 1000;
    // Pings get a short timeout, because stopping the ping waits for its thread.
    if (Quiet) timeout = std::min(timeout, TKarteiSocketWrapper::ConnectTimeout);
    const auto keepWaiting = [this](bool) {
        // Without a handler, a timeout ends the wait, just as when the handler returns false.
        // Otherwise the wait goes on for another timeout.
        if (Quiet || !FEvents.OnTimeout || !FEvents.OnTimeout()) Abort();
        return true;
    };

    TKarteiScopeGuard close([this] { Close(); });
    auto bytes = ReceiveMessageBytes(
        FSocket, *FCodec, {timeout, maxSize, keepWaiting, ProgressOf(FEvents.OnReceive)});
    if (!bytes) return std::nullopt;
    TKarteiMessage reply;
    try {
        // A reply that can't be decoded counts as a lost connection: the guard closes it on
        // return.
        reply = FCodec->DecodeMessage(std::move(*bytes), maxSize);
    } catch (const EKarteiEngineError&) {
        return std::nullopt;
    }
    close.Dismiss();
    if (FSettings.Tracing) {
        Trace({.EventType = teReply,
               .RemoteReplyResultID = reply.Code,
               .RemoteReplyResultName = TranslateErrorConstant(reply.Code),
               .RemoteReplySize = static_cast<std::int32_t>(reply.Size)},
              start);
    }
    return reply;
}

// Returns an event that calls `handler` at the start, at the end, and each time another
// ProgressPercent() percent are transferred.
TKarteiTransferEvent
TKarteiClientConnection::ProgressOf(const std::function<void(int, int)>& handler) const {
    if (Quiet || !handler) return {};
    return [&handler, step = FSession.ProgressPercent(), last = 0](std::size_t done,
                                                                   std::size_t total) mutable {
        const int percent = total == 0 ? 0 : static_cast<int>(done * 100 / total);
        // With a step of 5 and a total of 1000 bytes, 49 bytes are 4 percent and pass silently, 50
        // bytes are reported, and the next report is due at 10 percent. The end is reported
        // whatever the step.
        if (done != total && percent < last + step) return;
        last = percent;
        try {
            handler(static_cast<int>(done), percent);
        } catch (...) {
            Abort();
        }
    };
}

void TKarteiClientConnection::Trace(TKarteiTraceRecord record, std::uint32_t start) const {
    if (!FSettings.Tracing || !FEvents.OnTrace) return;
    record.DateTime = Now();
    record.ElapsedTime = TickDifference(start, SysTickCount());
    record.RemoteEncryption = FSettings.Encrypted;
    record.RemoteCompression = static_cast<std::uint8_t>(FSettings.Compression);
    record.RemoteHost = FSettings.Host;
    record.RemoteAddress = FSettings.Address;
    record.RemotePort = FSettings.Port;
    record.RemoteService = FSettings.Service;
    record.RemoteUser = FSettings.UserName;
    try {
        FEvents.OnTrace(record);
    } catch (...) {
        // Errors are ignored, since tracing must not disturb the connection.
    }
}

} // namespace kartei
