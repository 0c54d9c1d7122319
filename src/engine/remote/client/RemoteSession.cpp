/*
 * Keeps a client's session with a database server: opens the connection, logs in, sends requests
 * and resumes the session after a lost connection. A request passes from SendReceive through
 * SendOrRepeat to Exchange, which answers the server's callbacks until the real reply arrives.
 * FState tells whether a request is under way or the server waits for a callback's answer, and so
 * decides what may be sent meanwhile. FSessionLock keeps threads apart; nested calls take it again
 * on the same thread, so it must be re-entrant. Connect must precede Login, and FLoggedIn outlives
 * a broken connection so that Reconnect can resume the session.
 */
#include "engine/remote/client/RemoteSession.h"

#include "base/Abort.h"
#include "base/SystemCalls.h"
#include "base/Text.h"
#include "engine/files/PathNames.h"
#include "engine/files/SysFiles.h"
#include "engine/remote/client/RemoteTable.h"
#include "engine/remote/client/RepeatableRequests.h"
#include "engine/remote/protocol/ErrorBlock.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "engine/support/ScopeGuard.h"

namespace kartei {

namespace {

const int MaxLoginAttempts = 3;
const std::uint32_t LogoutWait = 5000; // milliseconds

// The capture's std::exchange sets the new value as soon as the guard is made; the old value
// returns at the end of the scope, also after an exception. Keep the result in a named variable,
// or the old value returns at once. Nested guards unwind in reverse order, which FState relies on
// when a callback's handler sends a request.
template <class T>
auto SetForScope(T& variable, T value) {
    return TKarteiScopeGuard(
        [&variable, before = std::exchange(variable, value)] { variable = before; });
}

// Clamps before narrowing, because a bare cast would wrap: 300 lock retries become 255 instead of
// 44, and -1 becomes 0.
TKarteiSessionParams ParamsOf(const TKarteiSessionManager& session) {
    return {session.ForceBufferFlush,
            session.StrictChangeDetection,
            static_cast<std::uint8_t>(std::clamp(session.LockRetries, 0, UINT8_MAX)),
            static_cast<std::uint16_t>(std::clamp(session.LockWait, 0, UINT16_MAX)),
            session.LockProtocol,
            static_cast<std::uint16_t>(session.Progress)};
}

} // namespace

TKarteiRemoteSession::TKarteiRemoteSession(TKarteiSessionManager& session)
    : FSession(session), FConnection(session, FSettings, FEvents) {
    FPingTimer.SetOnTimer([this] { Ping(); });
}

TKarteiRemoteSession::~TKarteiRemoteSession() {
    // Stops the timer first: FLoggedIn may still be true after Disconnect, and a ping would then
    // open the connection again.
    FPingTimer.SetEnabled(false);
    Disconnect();
}

// Settings

TKarteiRemoteSettings TKarteiRemoteSession::Settings() const {
    const auto lock = StartRemoteRequest();
    return FSettings;
}

void TKarteiRemoteSession::SetChangeableSettings(const TKarteiRemoteSettings& settings) {
    const auto lock = StartRemoteRequest();
    // Needs both conditions. After a broken line, Connected() is false but FLoggedIn is true, and
    // Reconnect must still find the server that holds the session, so its address mustn't change.
    if (!FConnection.Connected() && !FLoggedIn) FSettings = settings;
    FSettings.Compression = settings.Compression;
    FSettings.TimeOut = settings.TimeOut;
    FSettings.Tracing = settings.Tracing;
    FSettings.Ping = settings.Ping;
    FSettings.PingInterval = settings.PingInterval;
    UpdatePingTimer();
}

void TKarteiRemoteSession::SetEvents(TKarteiRemoteEvents events) {
    const auto lock = StartRemoteRequest();
    FEvents = std::move(events);
}

bool TKarteiRemoteSession::Connected() const {
    const auto lock = StartRemoteRequest();
    return FConnection.Connected();
}

std::string TKarteiRemoteSession::GetRemoteLocation() const {
    const auto lock = StartRemoteRequest();
    return FSettings.Host.empty() ? FSettings.Address : FSettings.Host;
}

void TKarteiRemoteSession::Raise(std::uint16_t errorCode, TKarteiErrorNames names) const {
    // Replaces a name that came with the server's error block, so the message names the server as
    // this client addresses it.
    names.RemoteName = GetRemoteLocation();
    RaiseError(errorCode, std::move(names));
}

// Connecting and logging in

void TKarteiRemoteSession::Open() {
    Connect();
    Login();
    // Login disconnects by itself when it fails. From here on the server has a session, so a
    // failure must log out too, not just close the connection.
    TKarteiScopeGuard logout([this] { Logout(); });
    SetSessionParams();
    logout.Dismiss();
}

void TKarteiRemoteSession::OpenConnection(TTraceEventType kind) {
    try {
        FConnection.Open(kind);
    } catch (const std::exception& error) {
        Raise(KARTEI_REMOTECONNECT, {.Message = Utf8ToAnsi(error.what())});
    }
}

// Sends a request without handling callbacks or retrying.
TKarteiMessage TKarteiRemoteSession::Handshake(TKarteiRequestCode code, const TKarteiPacker& body) {
    // While the state isn't Idle, CheckForConnection returns at once and SendReceive refuses
    // requests, so nothing else can use the connection in the middle of a handshake.
    const auto busy = SetForScope(FState, TState::Exchanging);
    std::optional<TKarteiMessage> reply;
    if (FConnection.Send(code, body)) reply = FConnection.Receive(MaxStrangerMessageSize);
    if (!reply) Raise(KARTEI_REMOTECOMMLOST);
    return std::move(*reply);
}

// Throws the reply's error, if any. The reply to a refused login contains no user name, so
// `userName` is used.
void TKarteiRemoteSession::CheckForException(TKarteiMessage& reply,
                                             const std::string& userName) const {
    if (reply.Code == KARTEI_NONE) return;
    TKarteiErrorBlock block = {{.UserName = userName}};
    // An empty body leaves the preset user name in place, and the error is still raised with its
    // code.
    if (reply.Body.RemainingSize() > 0) reply.Body.Unpack(block);
    Raise(reply.Code, std::move(block.Names));
}

void TKarteiRemoteSession::Connect() {
    const auto lock = StartRemoteRequest();
    if (FConnection.Connected()) return;
    // A new connection starts a new session, so everything known about the previous one goes.
    // Clearing FSentParams makes SetSessionParams send the parameters again.
    FReconnectStopAsking = FLoggedIn = false;
    FRemoteID = FRemoteEngineBuildNumber = FRemoteEngineVersion = 0;
    FRemoteUniqueID.clear();
    FSentParams.reset();
    // These numbers belong to objects of the previous session and could mean other objects in the
    // new one.
    FQueuedReleases.clear();
    // Old servers recognise a client by the number of the thread that connected. So the thread that
    // sends pings also reconnects with this number.
    FIdentity = {FSettings.Encrypted, SystemComputerName() + std::to_string(SystemProcessID()),
                 static_cast<std::int32_t>(SystemThreadID())};

    TKarteiScopeGuard disconnect([this] { Disconnect(); });
    OpenConnection(teConnect);
    // The server's version isn't known before this reply, so the packer gets 0 instead of
    // FRemoteEngineVersion.
    TKarteiMessage reply =
        Handshake(REQUEST_CONNECTPARAMS,
                  TKarteiPacker(0).Pack(TKarteiEngineManager::EngineVersion(), FIdentity));
    CheckForException(reply);
    std::string edition;
    // The version must be unpacked and set first, because the Since items that follow depend on
    // it.
    reply.Body.Unpack(FRemoteID, FRemoteEngineVersion).SetPeerVersion(FRemoteEngineVersion);
    reply.Body.Unpack(Since(BuildNumberVersion, FRemoteEngineBuildNumber), edition,
                      Since(UniqueIDVersion, FRemoteUniqueID));
    FConnection.Codec().PeerVersion = FRemoteEngineVersion;
    // Comes after the handshake's reply has been read and before Login sends the credentials.
    // Reconnect keeps the same order.
    FConnection.StartEncryption();
    disconnect.Dismiss();
}

// Stored credentials are used without asking. After a refusal Login has cleared both, so the next
// attempt asks OnLogin. Without that handler, a refusal is raised as an error, while credentials
// missing from the start abort, as does a handler that returns false.
void TKarteiRemoteSession::EnsureCredentialsOrAbort(bool wereRefused) {
    if (!FSettings.UserName.empty() && !FSettings.Password.empty()) return;
    if (wereRefused && !FEvents.OnLogin) Raise(KARTEI_REMOTEINVLOGIN);
    if (!FEvents.OnLogin || !FEvents.OnLogin(FSettings.UserName, FSettings.Password)) Abort();
}

void TKarteiRemoteSession::Login() {
    const auto lock = StartRemoteRequest();
    if (!FConnection.Connected()) Raise(KARTEI_REMOTECOMMLOST);
    TKarteiScopeGuard disconnect([this] { Disconnect(); });
    for (int attempt = 1;; ++attempt) {
        EnsureCredentialsOrAbort(attempt > 1);
        // Connects again if the connection was closed while the user was typing his password.
        FConnection.CloseIfEnded();
        Connect();
        // Must follow Connect, which may have reached a server with another version and changed
        // the codec's PeerVersion.
        const TKarteiBytes block =
            FConnection.Codec().EncodeCredentials({FSettings.UserName, FSettings.Password});
        TKarteiMessage reply =
            Handshake(REQUEST_LOGIN, TKarteiPacker(FRemoteEngineVersion).Pack(SizedBlock(block)));
        // Only refused credentials lead to another attempt. Any other error is thrown here, and
        // success leaves the loop.
        if (reply.Code != KARTEI_REMOTEINVLOGIN) {
            CheckForException(reply, FSettings.UserName);
            break;
        }
        FSettings.UserName.clear();
        FSettings.Password.clear();
        if (attempt == MaxLoginAttempts) Raise(KARTEI_REMOTEINVLOGIN);
    }
    disconnect.Dismiss();
    // Must be set before UpdatePingTimer, which enables pings only for a logged-in session.
    FLoggedIn = true;
    UpdatePingTimer();
}

void TKarteiRemoteSession::Logout() {
    const auto lock = StartRemoteRequest();
    if (!FLoggedIn) return;
    FPingTimer.SetEnabled(false);
    try {
        // A failed Send leaves FLoggedIn true, so the second round reconnects and tries once more.
        // A successful one clears it and ends the loop.
        for (int attempt = 1; attempt <= 2 && FLoggedIn; ++attempt) {
            CheckForConnection(true);
            FLoggedIn = !FConnection.Send(REQUEST_LOGOUT, TKarteiPacker(FRemoteEngineVersion));
        }
        // A logout has no reply: the server closes the connection when it has released the locks.
        FConnection.AwaitEnd(LogoutWait);
    } catch (...) {
        // After a failed logout, the server removes the session later.
    }
    Disconnect();
}

// Leaves FLoggedIn and FRemoteID unchanged, so the next request can resume the session. To end the
// session on the server, use Logout.
void TKarteiRemoteSession::Disconnect() {
    const auto lock = StartRemoteRequest();
    FConnection.Close();
}

// Reconnecting

void TKarteiRemoteSession::CheckForConnection(bool interactive) {
    const auto lock = StartRemoteRequest();
    if (FState != TState::Idle) return; // a request is using the connection
    FConnection.CloseIfEnded();
    if (FConnection.Connected()) return;
    // Ping passes false, so OnReconnect isn't called from the timer.
    interactive ? HandleReconnect() : Reconnect();
}

void TKarteiRemoteSession::HandleReconnect() {
    // Once the user has declined for good, later attempts abort without asking until Connect
    // clears the flag.
    if (FReconnectStopAsking) Abort();
    bool proceed = true, stopAsking = false;
    if (FEvents.OnReconnect) FEvents.OnReconnect(proceed, stopAsking);
    // A wish to stop asking counts only together with a refusal: with proceed and stopAsking both
    // true, the next broken line asks again.
    FReconnectStopAsking = !proceed && stopAsking;
    if (!proceed) Abort();
    Reconnect();
}

void TKarteiRemoteSession::Reconnect() {
    // The OnReconnect handler runs before this and may itself have restored the connection.
    if (FConnection.Connected()) return;
    TKarteiScopeGuard disconnect([this] { Disconnect(); });
    OpenConnection(teReconnect);
    // Names the old session by the number and identity from Connect. If the server refuses, its
    // error is thrown and the guard closes the connection.
    TKarteiMessage reply =
        Handshake(REQUEST_RECONNECT, TKarteiPacker(FRemoteEngineVersion)
                                         .Pack(TKarteiEngineManager::EngineVersion(), FRemoteID,
                                               FIdentity, Since(UniqueIDVersion, FRemoteUniqueID)));
    CheckForException(reply);
    FConnection.StartEncryption();
    disconnect.Dismiss();
}

void TKarteiRemoteSession::UpdatePingTimer() {
    // Converts seconds to milliseconds. The clamp keeps the product within an int: at most 65535 *
    // 1000 = 65,535,000, whereas 3,000,000 seconds would overflow 32 bits.
    FPingTimer.SetInterval(std::clamp(FSettings.PingInterval, 0, UINT16_MAX) * 1000);
    FPingTimer.SetEnabled(FLoggedIn && FSettings.Ping);
}

// Does nothing while another thread sends a request, which keeps the connection alive anyway.
// Waiting could cause a deadlock, since the other thread may be stopping the ping timer.
void TKarteiRemoteSession::Ping() {
    const std::unique_lock lock(FSessionLock, std::try_to_lock);
    if (!lock || !FLoggedIn) return;
    const auto quiet = SetForScope(FConnection.Quiet, true);
    try {
        // If Send finds the connection broken, the second round reconnects and sends again. No
        // reply is read.
        for (int attempt = 1; attempt <= 2; ++attempt) {
            CheckForConnection(false);
            if (FConnection.Send(REQUEST_PING, TKarteiPacker(FRemoteEngineVersion))) return;
        }
    } catch (...) {
        // The next request reports the failure to its caller.
    }
}

// Requests

TKarteiUnpacker TKarteiRemoteSession::SendReceive(const TKarteiCall& call,
                                                  const TKarteiPacker& body) {
    const auto lock = StartRemoteRequest();
    // Two requests at once would mix up their replies.
    if (FState == TState::Exchanging) Raise(KARTEI_REMOTEINVREQUEST);
    // SetSessionParams sends its own request through this method; without the check, the two would
    // call each other endlessly.
    if (call.Code != REQUEST_SESSIONPARAMS) SetSessionParams();
    // Releases go out before the request, so a queued rollback precedes a new transaction. While a
    // callback is being answered they stay queued.
    if (FState == TState::Idle) SendQueuedReleases();
    return SendOrRepeat(call, body);
}

// Asks the server to close the queued objects. Ignores its errors: an object may be closed already.
void TKarteiRemoteSession::SendQueuedReleases() {
    // An item leaves the queue only after its attempt, so one that fails for lack of a connection
    // stays at the front for the next request. Calls SendOrRepeat directly, since SendReceive
    // would come back here.
    for (; !FQueuedReleases.empty(); FQueuedReleases.pop_front()) {
        try {
            const auto [code, id] = FQueuedReleases.front();
            SendOrRepeat({code}, TKarteiPacker(FRemoteEngineVersion).Pack(id));
        } catch (const EKarteiEngineError&) {
            if (!FConnection.Connected()) throw;
        }
    }
}

// If many objects are closed without a connection, only the first call tries to reconnect. The
// others are queued.
void TKarteiRemoteSession::ReleaseOnServer(TKarteiRequestCode code, int id) {
    const auto lock = StartRemoteRequest();
    if (!FLoggedIn) return;
    if (FState != TState::Idle || (!FQueuedReleases.empty() && !FConnection.Connected()))
        return QueueRelease(code, id);
    try {
        Call(code, id);
    } catch (...) {
        // With the connection intact, the failure is the server's answer and goes to the caller.
        // Otherwise the release waits in the queue.
        if (FConnection.Connected()) throw;
        QueueRelease(code, id);
    }
}

// Makes at most two attempts. If a repeatable request loses its reply, the first round ends with
// wasSent true, and the second reconnects and sends it again; a second loss raises
// KARTEI_REMOTECOMMLOST. While answering a callback there is one attempt, because a new connection
// would lose the outer request.
TKarteiUnpacker TKarteiRemoteSession::SendOrRepeat(const TKarteiCall& call,
                                                   const TKarteiPacker& body) {
    for (bool isLast = FState == TState::Answering;; isLast = true) {
        CheckForConnection(true);
        bool wasSent = false;
        std::optional<TKarteiMessage> reply;
        // Covers only the exchange: an EAbort from a callback's handler becomes an error, while
        // one from CheckForConnection, when the user declines to reconnect, passes through.
        try {
            reply = Exchange(call, body, wasSent);
        } catch (const EAbort&) {
            Raise(KARTEI_REMOTECOMMLOST);
        }
        if (reply) {
            CheckForException(*reply);
            return std::move(reply->Body);
        }
        const bool mayRepeat = !call.NeverRepeat && RepeatableRequests().contains(call.Code);
        if (isLast || (wasSent && !mayRepeat)) Raise(KARTEI_REMOTECOMMLOST);
    }
}

std::optional<TKarteiMessage>
TKarteiRemoteSession::Exchange(const TKarteiCall& call, const TKarteiPacker& body, bool& wasSent) {
    const auto busy = SetForScope(FState, TState::Exchanging);
    wasSent = FConnection.Send(call.Code, body);
    if (!wasSent) return std::nullopt;
    // If a handler throws, disconnects, because the reply is still to come. The server then aborts
    // the request.
    TKarteiScopeGuard disconnect([this] { Disconnect(); });
    const std::size_t maxSize = FLoggedIn ? MaxMessageSize : MaxStrangerMessageSize;
    // Any number of callbacks may come before the reply. If the loop ends without one, the guard
    // disconnects, so a late reply can't be taken for that of the next request.
    while (std::optional<TKarteiMessage> reply = FConnection.Receive(maxSize)) {
        if (reply->Code != KARTEI_REMOTECALLBACK) {
            disconnect.Dismiss();
            return reply;
        }
        if (!TryAnswerCallback(call, reply->Body)) break;
    }
    return std::nullopt;
}

bool TKarteiRemoteSession::TryAnswerCallback(const TKarteiCall& call, TKarteiUnpacker& callback) {
    const auto type = callback.Get<TKarteiCallbackType>();
    TKarteiPacker answer(FRemoteEngineVersion);
    {
        // In state Answering the handler may send requests of its own. For callbacks without an
        // answer the state stays Exchanging, and SendReceive rejects such requests.
        const auto state =
            SetForScope(FState, NeedsAnswer(type) ? TState::Answering : TState::Exchanging);
        const bool isForSession =
            type == cbPassword || type == cbProcedureProgress || type == cbFilter;
        const TKarteiCallbacks session = {
            .OnPassword = FSession.OnPassword,
            .OnProcedureProgress = FSession.OnProcedureProgress,
            .OnFilter = [&](const auto& question) { return RecordPassesFilters(call, question); }};
        if (!ServeCallback(isForSession ? session : call.Callbacks, type, callback, answer))
            Raise(KARTEI_REMOTECALLBACKERR);
    }
    // False means that the answer couldn't be sent; Exchange then gives up and disconnects.
    return !NeedsAnswer(type) || FConnection.Send(REQUEST_CALLBACKRESPONSE, answer);
}

bool TKarteiRemoteSession::RecordPassesFilters(const TKarteiCall& call,
                                               const TKarteiFilterQuestion& question) const {
    // A question with cursor 0 is about the call's own cursor: with 0 and a call for cursor 7,
    // filter 7 answers. A cursor without a filter here rejects the record.
    const auto found = FFilters.find(question.CursorID != 0 ? question.CursorID : call.CursorID);
    return found != FFilters.end() && found->second(question);
}

void TKarteiRemoteSession::SetSessionParams() {
    const auto lock = StartRemoteRequest();
    const TKarteiSessionParams params = ParamsOf(FSession);
    // An empty FSentParams equals no parameters, so the first call after Connect sends them. Later
    // calls send only changes.
    if (!FLoggedIn || FState != TState::Idle || params == FSentParams) return;
    FSentParams.reset(); // stays empty if the request fails
    Call(REQUEST_SESSIONPARAMS, params);
    FSentParams = params;
}

void TKarteiRemoteSession::RemoveAllRemoteMemoryTables() {
    if (FRemoteEngineVersion >= DeleteMemoryTablesVersion)
        Call(REQUEST_DELALLMEMTABLES, SystemComputerName());
}

// Passwords, databases and transactions

void TKarteiRemoteSession::AddPassword(std::string_view text) {
    Call(REQUEST_ADDPASSWORD, text);
}

void TKarteiRemoteSession::DeletePassword(std::string_view text) {
    Call(REQUEST_DELPASSWORD, text);
}

void TKarteiRemoteSession::DeleteAllPasswords() {
    Call(REQUEST_DELALLPASSWORDS);
}

auto TKarteiRemoteSession::OpenDatabase(std::string_view name, bool keepTablesOpen) -> TDatabase {
    const auto [id, readOnly] = Ask<int, bool>(REQUEST_OPENDATADIR, Utf8ToAnsi(name),
                                               Since(KeepTablesOpenVersion, keepTablesOpen));
    return {id, readOnly};
}

void TKarteiRemoteSession::CloseDatabase(int id) {
    ReleaseOnServer(REQUEST_CLOSEDATADIR, id);
}

std::vector<std::string> TKarteiRemoteSession::ListTableNames(int id) {
    return Ask<std::vector<std::string>>(REQUEST_GETTABLENAMES, id);
}

bool TKarteiRemoteSession::TableExists(int id, const std::string& tableName) {
    return Ask<bool>(REQUEST_TABLEEXISTS, id, tableName);
}

// If the reply is lost, rolls back later, since the server may have started the transaction.
void TKarteiRemoteSession::StartTransaction(int id, const std::vector<std::string>& tableNames) {
    // If the server refuses, the connection is still open and there is nothing to roll back. If
    // the transaction never started, SendQueuedReleases ignores the error that the queued rollback
    // causes.
    TKarteiScopeGuard lost([&] {
        if (!Connected()) QueueRelease(REQUEST_ROLLBACKTRANS, id);
    });
    Call(REQUEST_STARTTRANS, id, Since(RestrictedTransactionVersion, tableNames));
    lost.Dismiss();
}

void TKarteiRemoteSession::CommitTransaction(int id, bool forceFlush) {
    // Not queued like a rollback: the caller must learn at once if the commit failed or its reply
    // was lost.
    Call(REQUEST_COMMITTRANS, id, true, forceFlush);
}

void TKarteiRemoteSession::RollbackTransaction(int id) {
    ReleaseOnServer(REQUEST_ROLLBACKTRANS, id);
}

// Cursors

// Keeps the definitions of closed tables, because the server may omit them when a table is opened
// again.
std::shared_ptr<TKarteiRemoteTable> TKarteiRemoteSession::Table(int databaseID,
                                                                std::string_view tableName) {
    // Names with the same FileNameKey in one database share one entry, and so do the cursors that
    // open them.
    auto& table = FTables[{databaseID, FileNameKey(AnsiToUtf8(tableName))}];
    if (!table) table = std::make_shared<TKarteiRemoteTable>();
    return table;
}

void TKarteiRemoteSession::SetFilter(int cursorID, TKarteiFilterAnswerer onFilter) {
    if (onFilter)
        FFilters[cursorID] = std::move(onFilter);
    else
        FFilters.erase(cursorID);
}

void SwitchRemote(TKarteiSessionManager& session, bool value) {
    TKarteiRemoteSession* const remote = session.Remote();
    // After this line, `remote` is null exactly when `value` is true, so the last branch can use
    // it without a check.
    if (value == (remote != nullptr) || session.HasOpenDirectories()) return;
    if (value)
        session.SetServer(std::make_unique<TKarteiRemoteSession>(session));
    else if (!remote->Connected())
        session.SetServer(std::unique_ptr<TKarteiRemoteSession>());
}

} // namespace kartei
