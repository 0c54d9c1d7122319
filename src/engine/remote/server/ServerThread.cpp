/*
 * Serves one connection at a time: it reads a message, decodes it, runs the handler under the
 * session's lock and sends the reply, until the socket is closed. While a handler runs,
 * SendCallback can enter the same path again on the same thread, relying on the lock that is
 * already held. Another connection may take over FSession, so outside callbacks LockOwnSession
 * checks the owner after locking. An error in a login or a handler becomes a reply and the
 * connection goes on; an error elsewhere in receiving or processing ends the connection.
 */
#include "engine/remote/server/ServerThread.h"

#include "base/Text.h"
#include "engine/remote/protocol/ErrorBlock.h"
#include "engine/remote/protocol/Transport.h"
#include "engine/remote/server/requests/Request.h"
#include "engine/session/EngineManager.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/threads/LockWaitEnd.h"

namespace kartei {

namespace {

// These errors are normal when working with tables.
const std::uint16_t UnloggedErrors[] = {KARTEI_KEYORRECDELETED, KARTEI_NOCURRREC,
                                        KARTEI_RECNOTFOUND, KARTEI_KEYVIOL};

// Limits the use of the stack: during a callback, the client can send a request that causes another
// callback.
const int MaxWaitingCallbacks = 8;

// Outside a callback nothing is restricted. During one, a request needs InCallbacks, or
// InFilterCallbacks if the awaited answer is that of a filter.
bool MayRunDuringCallback(const TKarteiRequestRule& rule,
                          std::optional<TKarteiCallbackType> awaitedCallback) {
    if (!awaitedCallback || (rule.Served & InCallbacks)) return true;
    return *awaitedCallback == cbFilter && (rule.Served & InFilterCallbacks);
}

} // namespace

TKarteiSessionPtr TKarteiServerThread::CreateSession() const {
    return std::make_shared<TKarteiServerSession>(Server(), Client());
}

TKarteiSessionPtr TKarteiAdminThread::CreateSession() const {
    return std::make_shared<TKarteiAdminSession>(Server(), Client());
}

// The connection

void TKarteiBaseServerThread::ServeConnection(const std::shared_ptr<TKarteiSocketWrapper>& socket) {
    CatchFailure(
        [&] {
            // Set up before Initialize, so that a connection which fails halfway is cleaned up
            // too.
            TKarteiScopeGuard reset([this] { Reset(); });
            Initialize(socket);
            while (FSocket->Connected()) ServeRequest();
            // Runs Reset here on the normal path, so that an exception from it reaches the handler
            // below instead of leaving a destructor.
            reset.Run();
        },
        [&](const auto& error) {
            Server().LogFailure(leNone, "Internal error", error, BuildLogRecord());
        });
}

// The thread object is reused, so everything the last connection left must be replaced, including
// the codec with its encryption and compression state. FSession is already empty, as Reset has
// dropped it.
void TKarteiBaseServerThread::Initialize(const std::shared_ptr<TKarteiSocketWrapper>& socket) {
    FSocket = socket;
    FClient = {};
    FClient.Address = socket->RemoteAddress();
    FClient.ServerThread = ThreadID();
    FRequestCode = 0;
    FCloseAfterSend = false;
    FCodec.emplace(Server().Engine(), Server().EncryptionPassword());
    Server().Strangers(FPort).Add(FSocket, Server().MaxStrangers());
}

// Waits for the lock without a limit: otherwise the session might count as connected for ever.
void TKarteiBaseServerThread::Reset() {
    Server().Strangers(FPort).Remove(FSocket);
    // Drops the session even if locking or disconnecting throws. If another connection has taken
    // the session over, LockOwnSession returns nothing and the session stays as it is.
    const TKarteiScopeGuard forget([this] { FSession.reset(); });
    if (const auto session = LockOwnSession(WaitForever))
        Server().DisconnectOrRemoveSession(*session);
}

// Returns nothing if there is no session, if it has been removed or if it now belongs to another
// thread; throws if the lock isn't free in time. The owner can be compared only under the lock,
// and on a mismatch the lock is released on return.
TKarteiLockedSession TKarteiBaseServerThread::LockOwnSession(std::uint32_t timeout) {
    auto session = TKarteiLockedSession::Lock(FSession, timeout);
    return session && session->Thread() == this ? std::move(session) : TKarteiLockedSession();
}

void TKarteiBaseServerThread::ServeRequest() {
    // Declared outside the lambda to show the error handler how far the request got. Moving the
    // bytes out leaves the optional filled, so a decoding error counts as processing.
    std::optional<TKarteiBytes> bytes;
    CatchFailure(
        [&] {
            bytes = Receive();
            if (!bytes) return FSocket->Shutdown();
            TKarteiMessage request = DecodeRequest(std::move(*bytes));
            ProcessReceive(request, std::nullopt);
        },
        [&](const std::exception& error) {
            if (bytes) LogError(error, "", "");
            const std::string step = bytes ? "processing" : "receiving";
            Server().LogFailure(leNone, "Internal error " + step + " request", error,
                                BuildLogRecord());
            FSocket->Shutdown();
        });
}

std::size_t TKarteiBaseServerThread::MaxRequestSize() const {
    return IsStranger() ? MaxStrangerMessageSize : MaxMessageSize;
}

// During a callback, this thread has already locked the session.
bool TKarteiBaseServerThread::HoldsLocks() {
    if (IsStranger()) return false;
    if (FWaitingCallbacks > 0) return FSession->HoldsLocks();
    const auto session = LockOwnSession(WaitForever);
    return session && session->HoldsLocks();
}

std::optional<TKarteiBytes> TKarteiBaseServerThread::Receive() {
    // The limit also tells below whether the user is logged in, so the two maximum sizes must
    // differ. A stranger gets no extension, neither in a message nor between two.
    const std::size_t maxSize = MaxRequestSize();
    // A timeout doesn't end the connection in the middle of a logged-in user's message, nor while
    // the user holds locks, which he would lose.
    const auto keepWaiting = [&](bool isInBody) {
        return (isInBody && maxSize == MaxMessageSize) || (FSocket->Connected() && HoldsLocks());
    };
    return ReceiveMessageBytes(*FSocket, *FCodec,
                               {Server().Configuration().Timeout() * 1000u, maxSize, keepWaiting});
}

TKarteiMessage TKarteiBaseServerThread::DecodeRequest(TKarteiBytes bytes) {
    TKarteiMessage request = FCodec->DecodeMessage(std::move(bytes), MaxRequestSize());
    // The reply uses the same compression as the request.
    FCodec->Compression = request.Compression;
    FRequestCode = request.Code;
    return request;
}

void TKarteiBaseServerThread::ProcessReceive(TKarteiMessage& request,
                                             TAwaitedCallback awaitedCallback) {
    // There is no reply to a ping or a logout. Otherwise the session's lock, if HandleReceive took
    // it, is free again before the reply is sent, so a slow client doesn't block the session here.
    const std::optional<TReply> reply = HandleReceive(request, awaitedCallback);
    if (!reply) return;
    Send(*reply);
    FCodec->Encrypted = FClient.Encrypted; // the reply to a connect isn't encrypted yet
    if (FCloseAfterSend) FSocket->Shutdown();
}

// A failed send doesn't throw. It closes the socket, which ends the loop in ServeConnection.
void TKarteiBaseServerThread::Send(const TReply& reply) {
    if (!SendMessageBytes(*FSocket, FCodec->EncodeMessage(reply.ResultCode, reply.Body.Body())))
        FSocket->Shutdown();
}

std::optional<TKarteiUnpacker>
TKarteiBaseServerThread::SendCallback(TKarteiCallbackType type,
                                      const std::function<void(TKarteiPacker&)>& pack) {
    // With eight callbacks waiting, a ninth closes the connection, even if it needs no answer. The
    // next line then returns without sending.
    if (FWaitingCallbacks == MaxWaitingCallbacks) FSocket->Shutdown();
    if (!FSocket->Connected()) return std::nullopt;
    TReply callback = BuildReply(KARTEI_REMOTECALLBACK);
    callback.Body.Pack(type, pack);
    Send(callback);
    if (!NeedsAnswer(type)) return std::nullopt;

    FWaitingCallbacks++;
    // Requests handled in the meantime overwrite FRequestCode. Restoring it lets later log records
    // name the request that caused the callback.
    const TKarteiScopeGuard resume([this, code = FRequestCode] {
        FRequestCode = code;
        FWaitingCallbacks--;
    });
    // Closes the connection on every way out except the answer, exceptions included.
    TKarteiScopeGuard end([this] { FSocket->Shutdown(); });
    while (std::optional<TKarteiBytes> bytes = Receive()) {
        TKarteiMessage request = DecodeRequest(std::move(*bytes));
        if (request.Code == REQUEST_CALLBACKRESPONSE) {
            end.Dismiss();
            return std::move(request.Body);
        }
        ProcessReceive(request, type);
    }
    return std::nullopt;
}

// Requests

auto TKarteiBaseServerThread::HandleReceive(TKarteiMessage& request,
                                            TAwaitedCallback awaitedCallback)
    -> std::optional<TReply> {
    if (request.Code == REQUEST_PING) return std::nullopt;
    // If another request is waiting for the client's answer to a callback, that request has already
    // locked the session. So handles this request without locking the session again.
    if (awaitedCallback) return Dispatch(request, awaitedCallback);
    // Comes before the session is locked and tested, because a new connection has no session yet
    // and would be turned away.
    if (request.Code == REQUEST_CONNECTPARAMS || request.Code == REQUEST_RECONNECT)
        return HandleHandshake(request);

    // Held until this function returns, so the handler runs entirely under the lock.
    const auto session = LockOwnSession();
    if (request.Code == REQUEST_LOGOUT) {
        if (session) Server().RemoveSession(*session);
        FSocket->Shutdown();
        return std::nullopt;
    }
    if (!session) return InvalidRequestReply();
    if (request.Code != REQUEST_LOGIN) return Dispatch(request, awaitedCallback);

    // Catches errors here, because ServeRequest would close the connection instead of telling the
    // client why the login failed.
    TReply reply = BuildReply();
    CatchFailure([&] { reply = HandleLogin(request.Body); },
                 [&](const std::exception& error) { reply = LogErrorAndReply(error); });
    return reply;
}

// The caller must hold the session's lock. A session without a user name isn't logged in yet, so
// its requests are rejected here.
auto TKarteiBaseServerThread::Dispatch(TKarteiMessage& message, TAwaitedCallback awaitedCallback)
    -> TReply {
    const TKarteiRequestRule* rule = KnownRequests().Find(FPort, message.Code);
    if (!rule || !MayRunDuringCallback(*rule, awaitedCallback) || FSession->UserName().empty())
        return InvalidRequestReply();
    TReply reply = BuildReply();
    const TKarteiLockWaitCanceller giveUp([this] { return !FSocket->Connected(); });
    TKarteiRequest request(*FSession, message.Body, reply.Body);
    // The handler packs its results straight into the reply. If it throws, the whole reply is
    // replaced, so the client doesn't get half a result before the error block.
    CatchFailure(
        [&] { request.Run(*rule); },
        [&](const std::exception& error) { reply = LogErrorAndReply(error, request.LogData); });
    return reply;
}

// Replies

auto TKarteiBaseServerThread::BuildReply(std::uint16_t resultCode) const -> TReply {
    return {resultCode, TKarteiPacker(FClient.Version)};
}

auto TKarteiBaseServerThread::InvalidRequestReply() const -> TReply {
    TReply reply = BuildReply(KARTEI_REMOTEINVREQUEST);
    reply.Body.Pack(TKarteiErrorBlock());
    return reply;
}

// The client gets the error's own result code even for the errors that LogError leaves out of the
// log.
auto TKarteiBaseServerThread::LogErrorAndReply(const std::exception& error, const std::string& data)
    -> TReply {
    LogError(error, FSession ? FSession->UserName() : "", data);
    TReply reply = BuildReply(ResultCodeOf(error));
    reply.Body.Pack(MakeErrorBlock(error, Server().Engine().DataExtension));
    return reply;
}

TKarteiLogRecord TKarteiBaseServerThread::BuildLogRecord() const {
    TKarteiLogRecord record = FClient.BuildLogRecord();
    record.ClientRequest = FRequestCode;
    record.ClientSession = FSession ? FSession->Handle() : 0;
    return record;
}

void TKarteiBaseServerThread::LogError(const std::exception& error, const std::string& user,
                                       const std::string& data) {
    if (std::ranges::count(UnloggedErrors, ResultCodeOf(error)) > 0) return;
    TKarteiLogRecord details = BuildLogRecord();
    details.ClientUser = user;
    const std::string more = data.empty() ? "" : " Additional info [" + data + "]";
    Server().LogEvent(lcError, leNone, "Engine error [" + Utf8ToAnsi(error.what()) + "]" + more,
                      details);
}

} // namespace kartei
