/*
 * Runs the listeners of the main and the administration port, and keeps client sessions apart from
 * connections, so that a logged-in session outlives a lost connection. Such a session stays until
 * its client resumes it, someone removes it or a timer finds it dead. A second timer ends
 * connections without a login and releases the locks of sessions left alone too long. Code that
 * changes a session locks it through TKarteiLockedSession first, and FreeSession() is the last
 * step wherever one is removed. Open() must run before a listener starts, as it reads the limits;
 * Close() ends the listeners before the sessions.
 */
#include "engine/remote/server/ServerManager.h"

#include "base/Text.h"
#include "engine/remote/protocol/ErrorBlock.h"
#include "engine/remote/server/ServerThread.h"
#include "engine/session/EngineManager.h"
#include "engine/support/RequestCodes.h"
#include "engine/support/ScopeGuard.h"

namespace kartei {

namespace {

using std::chrono::seconds;

const std::uint32_t ConnectionCheckInterval = 10000; // milliseconds
const int FewStrangers = 20;

// The steady clock isn't affected when the system time is changed, so neither is the uptime.
std::int64_t SteadyMilliseconds() {
    const auto now = std::chrono::steady_clock::now().time_since_epoch();
    return std::chrono::duration_cast<std::chrono::milliseconds>(now).count();
}

const std::string& AddressOf(const TKarteiEngineSettings& settings, TKarteiPort port) {
    return port == MainPort ? settings.ServerMainAddress : settings.ServerAdminAddress;
}

} // namespace

// Only connects the parts; nothing listens yet. The configuration gets a callback that logs
// through this object, so FLogSection must stay declared before FConfiguration: members are
// constructed in the order of declaration, and LogEvent() locks it.
TKarteiServerManager::TKarteiServerManager(TKarteiEngineManager& engine)
    : FEngine(engine), FConfiguration(engine, [this](const std::string& text) {
          LogEvent(lcError, leConfiguration, text);
      }) {
    TKarteiServerSocket& main = FListeners[MainPort].Socket;
    main.ThreadCacheSize = engine.ServerMainThreadCacheSize;
    main.OnGetThread = [this] { return std::make_unique<TKarteiServerThread>(*this); };
    TKarteiServerSocket& admin = FListeners[AdminPort].Socket;
    admin.ThreadCacheSize = engine.ServerAdminThreadCacheSize;
    admin.OnGetThread = [this] { return std::make_unique<TKarteiAdminThread>(*this); };
}

// Also runs after an earlier Close(). The listeners are closed then, and Stop() returns at once
// for them.
TKarteiServerManager::~TKarteiServerManager() {
    const TKarteiScopeGuard close([this] { Close(); });
}

const std::string& TKarteiServerManager::EncryptionPassword() const {
    const std::string& own = FEngine.ServerEncryptionPassword;
    return own.empty() ? FEngine.RemoteEncryptPassword : own;
}

void TKarteiServerManager::Open() {
    // Must come first, since the timer interval below is taken from the configuration.
    FConfiguration.ReadFromFile();
    FConfiguration.CheckTemporaryDirectory();
    const std::lock_guard lock(FTimerSection);
    FDeadSessionTimer.SetOnTimer([this] { RemoveDeadSessions(); });
    // The setting is in seconds and the timer wants milliseconds: 30 becomes 30000.
    FDeadSessionTimer.SetInterval(FConfiguration.GetServer().DeadSessionInterval * 1000);
    FDeadSessionTimer.SetEnabled(true);
    FConnectionTimer.SetOnTimer([this] { CleanUpConnections(); });
    FConnectionTimer.SetInterval(ConnectionCheckInterval);
    FConnectionTimer.SetEnabled(true);
    FScheduler.Start();
}

void TKarteiServerManager::Close() {
    // The guard runs this after StopAll(), even if that throws because of a failing OnServerStop.
    // By then no connection is left that could add a session.
    const TKarteiScopeGuard closeSessions([this] {
        {
            // Held just for the timers, not during the wait for sessions below. ModifyServer()
            // takes the same lock, so an interval can't change halfway.
            const std::lock_guard lock(FTimerSection);
            FDeadSessionTimer.SetEnabled(false);
            FConnectionTimer.SetEnabled(false);
        }
        for (const TKarteiPort port : {MainPort, AdminPort}) {
            for (const TKarteiSessionPtr& candidate : FSessions.List(port)) {
                // Waits as long as it takes, unlike the timers, which skip busy sessions. Here a
                // skipped session would be left over.
                if (const auto session = TKarteiLockedSession::Lock(candidate, WaitForever))
                    FreeSession(*session);
            }
        }
        FScheduler.Stop(); // last, because an event may wait for a client's lock
        FConfiguration.WriteToFile();
    });
    StopAll();
}

void TKarteiServerManager::ModifyServer(TKarteiServerSettings settings) {
    FConfiguration.ModifyServer(std::move(settings));
    const std::lock_guard lock(FTimerSection);
    // Read back from the configuration, because the argument was moved from above.
    FDeadSessionTimer.SetInterval(FConfiguration.GetServer().DeadSessionInterval * 1000);
}

// Listeners

// Throws if the calling thread serves a connection of this listener: stopping would wait for it.
std::unique_lock<TKarteiCriticalSection> TKarteiServerManager::LockListener(TKarteiPort port) {
    if (Listener(port).IsCalledByOwnThread())
        throw EDatabaseError("Cannot start or stop the server from one of its own connections");
    return std::unique_lock(FListeners[port].Section);
}

int TKarteiServerManager::PortNumber(TKarteiPort port) const {
    const int setting = port == MainPort ? FEngine.ServerMainPort : FEngine.ServerAdminPort;
    return setting != 0 ? setting : Listener(port).Port();
}

std::string TKarteiServerManager::ServerAddressText(TKarteiPort port) const {
    const std::string& address = AddressOf(FEngine, port);
    return std::string(PortTexts[port].Server) + " on " +
           (address.empty() ? "all addresses" : "address " + address) + " and port " +
           std::to_string(PortNumber(port));
}

// Does nothing if the listener is open already, so onStarted runs just for a real start. It runs
// with the listener's lock held. If it throws, the error is logged and passed on, and the listener
// stays open.
void TKarteiServerManager::Start(TKarteiPort port, const std::function<void()>& onStarted) {
    const auto lock = LockListener(port);
    if (Listener(port).Opened()) return;
    LogEvent(lcInformation, leServerStart, "Starting " + ServerAddressText(port));
    try {
        FListeners[port].Socket.Open(
            {.Address = AddressOf(FEngine, port), .Port = PortNumber(port)});
        if (onStarted) onStarted();
    } catch (const std::exception& error) {
        LogFailure(leServerStart, std::string("Internal error starting ") + PortTexts[port].Server,
                   error);
        throw;
    }
}

// The counterpart of Start(), with the same lock and error handling. onStopped runs after the
// socket is closed, so a failing handler can't keep the listener open.
void TKarteiServerManager::Stop(TKarteiPort port, const std::function<void()>& onStopped) {
    const auto lock = LockListener(port);
    if (!Listener(port).Opened()) return;
    LogEvent(lcInformation, leServerStop, "Stopping " + ServerAddressText(port));
    try {
        FListeners[port].Socket.Close();
        if (onStopped) onStopped();
    } catch (const std::exception& error) {
        LogFailure(leServerStop, std::string("Internal error stopping ") + PortTexts[port].Server,
                   error);
        throw;
    }
}

void TKarteiServerManager::StartMainServer() {
    Start(MainPort, [this] {
        // Set in the callback, so that starting a running server doesn't reset its uptime.
        FStartTime = SteadyMilliseconds();
        if (FEngine.Events.OnServerStart) FEngine.Events.OnServerStart();
    });
}

void TKarteiServerManager::StopMainServer() {
    Stop(MainPort, [this] {
        // Comes before the handler, so that GetUpTime() returns -1 even if the handler throws.
        FStartTime = Stopped;
        if (FEngine.Events.OnServerStop) FEngine.Events.OnServerStop();
    });
}

// Guards run in reverse order when the function ends, so the sequence is main, administration,
// main. The later steps run even if the first one throws.
void TKarteiServerManager::StopAll() {
    // Stops the main listener twice: an administrator can restart it until the admin listener has
    // stopped.
    const TKarteiScopeGuard again([this] { StopMainServer(); });
    const TKarteiScopeGuard admin([this] { StopAdminServer(); });
    StopMainServer();
}

std::int64_t TKarteiServerManager::GetUpTime() const {
    // Read once into a local variable, because another thread may stop the server between the
    // comparison and the subtraction. A difference of 90500 ms gives 90 seconds.
    const std::int64_t start = FStartTime;
    return start == Stopped ? -1 : (SteadyMilliseconds() - start) / 1000;
}

// The log

void TKarteiServerManager::LogEvent(TLogCategory category, TLogEventType eventType,
                                    const std::string& text, TKarteiLogRecord details) {
    if (!FEngine.Events.OnServerLogEvent) return;
    details.Category = category;
    details.EventType = eventType;
    details.Text = text;
    details.ServerVersion = TKarteiEngineManager::EngineVersion();
    details.ClientRequestName = TranslateRequestConstant(details.ClientRequest);
    // Handlers for writing, counting and reading the log share this lock, so the host program gets
    // one such call at a time. The time is taken inside it, so that entries arrive in the order of
    // their times.
    const std::lock_guard lock(FLogSection);
    details.DateTime = Now();
    try {
        FEngine.Events.OnServerLogEvent(details);
    } catch (...) {
        // A failing log must not leave a session half removed.
    }
}

void TKarteiServerManager::LogFailure(TLogEventType eventType, const std::string& text,
                                      const std::exception& error,
                                      const TKarteiLogRecord& details) {
    LogEvent(lcError, eventType, text + " [" + Utf8ToAnsi(error.what()) + "]", details);
}

int TKarteiServerManager::GetLogCount() {
    // Waits for an entry that is being written. Without a handler the log counts as empty.
    const std::lock_guard lock(FLogSection);
    return FEngine.Events.OnServerLogCount ? FEngine.Events.OnServerLogCount() : 0;
}

TKarteiLogRecord TKarteiServerManager::GetLogRecord(int number) {
    const std::lock_guard lock(FLogSection);
    const auto& handler = FEngine.Events.OnServerLogRecord;
    // Without a handler, the caller gets a record with default values.
    return handler ? handler(number) : TKarteiLogRecord();
}

// Sessions

int TKarteiServerManager::GetServerSessionCount() const {
    return static_cast<int>(FSessions.List(MainPort).size());
}

int TKarteiServerManager::GetConnectedServerSessionCount() const {
    const auto sessions = FSessions.List(MainPort);
    return static_cast<int>(std::count_if(sessions.begin(), sessions.end(),
                                          [](const auto& one) { return one->Connected(); }));
}

// Numbers refer to the list at the time of the call: with 3 sessions, 1 to 3 are valid, while 0
// and 4 give nullopt. Another session may have the same number in the next call, so callers that
// loop must expect nullopt before the count they fetched is reached.
std::optional<TKarteiSessionInfo> TKarteiServerManager::GetServerSessionInfo(int sessionNum) const {
    const auto sessions = FSessions.List(MainPort);
    if (sessionNum < 1 || sessionNum > std::ssize(sessions)) return std::nullopt;
    return sessions[sessionNum - 1]->Info();
}

// A snapshot that may be outdated at once. It serves for an early refusal; only TryAcquireSeat()
// really takes a place.
bool TKarteiServerManager::CheckMaxConnections() const {
    return FTakenSeats < FConfiguration.GetServer().MaxConnections;
}

// Takes a place without a lock. If the limit is 10 and two threads both read 9, one changes it to
// 10. The exchange fails for the other and loads 10 into taken, so its loop ends with nullptr. If
// MaxConnections is lowered below the number of seats taken, nobody loses a seat, but new ones are
// refused until enough are given back.
TKarteiSeat TKarteiServerManager::TryAcquireSeat() {
    const int seats = FConfiguration.GetServer().MaxConnections;
    for (int taken = FTakenSeats; taken < seats;) {
        if (FTakenSeats.compare_exchange_weak(taken, taken + 1)) return TKarteiSeat(&FTakenSeats);
    }
    return nullptr;
}

// Looks on the main port only, so sessions of the administration port can't be ended by their
// handle here.
bool TKarteiServerManager::DisconnectServerSession(int handle) {
    const auto session = TKarteiLockedSession::CancelAndLock(FSessions.Find(MainPort, handle));
    if (session) DisconnectOrRemoveSession(*session);
    return bool(session);
}

bool TKarteiServerManager::RemoveServerSession(int handle) {
    const auto session = TKarteiLockedSession::CancelAndLock(FSessions.Find(MainPort, handle));
    if (session) RemoveSession(*session);
    return bool(session);
}

void TKarteiServerManager::LogConnectionClosed(TKarteiBaseSession& session) {
    // Without a thread there is no connection to report, so its end isn't logged twice when a
    // disconnected session is removed later.
    if (!session.Thread()) return;
    LogEvent(lcInformation, leDisconnect,
             std::string(PortTexts[session.Port()].Connection) + " closed",
             session.BuildLogRecord());
}

// Keeps a session with a user, so that HandleReconnect() can find it again. One without a user has
// nothing to resume and is removed. A session that is already disconnected is left as it is.
void TKarteiServerManager::DisconnectOrRemoveSession(TKarteiBaseSession& session) {
    if (session.UserName().empty()) return RemoveSession(session);
    if (!session.Thread()) return;
    LogConnectionClosed(session);
    // An exception of the handler is only logged, so that the connection is closed in any case.
    CatchFailure([&] { session.DisplayDisconnect(); },
                 [&](const std::exception& error) {
                     LogFailure(leDisconnect, "Internal error", error, session.BuildLogRecord());
                 });
    session.Disconnect()->Shutdown();
}

// Ends a session for good, whether or not it is connected. The log gets the closed connection
// first, then the logout. A failing handler doesn't keep the session from being freed.
void TKarteiServerManager::RemoveSession(TKarteiBaseSession& session) {
    LogConnectionClosed(session);
    const TKarteiLogRecord details = session.BuildLogRecord();
    if (!session.UserName().empty())
        LogEvent(lcInformation, leLogout, PortTexts[session.Port()].Logout, details);
    CatchFailure([&] { session.DisplayLogout(); },
                 [&](const std::exception& error) {
                     LogFailure(leDisconnect, "Internal error removing session", error, details);
                 });
    FreeSession(session);
}

// Closes the connection last, so that the client notices it only after its locks are released.
void TKarteiServerManager::FreeSession(TKarteiBaseSession& session) {
    // Disconnect() hands over the socket, and the local pointer keeps it alive while the session
    // is released. It is null if the session had no connection.
    const std::shared_ptr<TKarteiSocketWrapper> socket = session.Disconnect();
    session.Release();
    FSessions.Remove(session);
    if (socket) socket->Shutdown();
}

void TKarteiServerManager::RemoveDeadSessions() {
    RemoveDeadSessions(MainPort);
    RemoveDeadSessions(AdminPort);
    // Deletes the clients' in-memory tables. Unlike the host program's own ones, they are in
    // folders.
    FSessions.RunIfNoSession(MainPort, [this] { DeleteMemoryFiles("*/*.*"); });
}

// Removes sessions without a connection that have expired or exceed MaxDeadSessions. The limit
// applies to each port separately, since the count starts anew in each call.
void TKarteiServerManager::RemoveDeadSessions(TKarteiPort port) {
    const char* const failure = "Internal error removing dead session";
    const TKarteiServerSettings settings = FConfiguration.GetServer();
    const seconds expiry(settings.DeadSessionExpires);
    int count = 0;
    for (const TKarteiSessionPtr& candidate : FSessions.List(port)) {
        // A quick test without a lock, which spares connected sessions the attempt to lock them.
        if (candidate->Connected()) continue;
        const auto session = TKarteiLockedSession::TryLock(candidate);
        // Tested again under the lock, because the client may have reconnected since the first
        // test. Busy sessions are skipped until the next run, so the timer never waits for them.
        if (!session || session->Thread()) continue;
        // An expiry of 0 turns this off. Time is cut to whole seconds and must exceed the setting:
        // with 300, a session at 300.9 seconds stays, and one at 301 goes.
        const bool isExpired =
            expiry > seconds(0) && floor<seconds>(session->TimeWithoutConnection()) > expiry;
        // With a maximum of 2 and none expired, the first two in the list stay and the third is
        // removed.
        if (++count <= settings.MaxDeadSessions && !isExpired) continue;

        TKarteiLogRecord details = session->BuildLogRecord();
        // The session has no connection now, so the log shows the address it last had.
        details.ClientAddress = session->Info().LastAddress;
        CatchFailure(
            [&] { session->DisplayLogout(); },
            [&](const auto& error) { LogFailure(leDeadSession, failure, error, details); });
        LogEvent(lcWarning, leDeadSession, "Dead session removed", details);
        FreeSession(*session);
    }
}

void TKarteiServerManager::CleanUpConnections() {
    // Covers both ports, whereas locks are only released for sessions of the main port.
    for (TListener& listener : FListeners) listener.Strangers.EndOldConnections();
    RollbackDeadSessions();
}

// Lets other users go on when a client vanished in the middle of a transaction. The session itself
// stays and can still be resumed. As in RemoveDeadSessions(), the connection is tested before and
// after locking, and busy sessions are left for the next run.
void TKarteiServerManager::RollbackDeadSessions() {
    for (const TKarteiSessionPtr& candidate : FSessions.List(MainPort)) {
        if (candidate->Connected()) continue;
        const auto session = TKarteiLockedSession::TryLock(candidate);
        if (!session || session->Thread() || session->TimeWithoutConnection() < LockTime) continue;
        const TKarteiLogRecord details = session->BuildLogRecord();
        CatchFailure(
            [&] {
                // Must be read before the rollback, which releases the locks. It also keeps the
                // log short: the session is handled again in every run, but has no locks to report
                // after the first.
                const bool heldLocks = session->HoldsLocks();
                session->RollbackAndRevokeLocks();
                if (heldLocks)
                    LogEvent(lcWarning, leDeadSession, "Locks of dead session removed", details);
            },
            [&](const std::exception& error) {
                LogFailure(leDeadSession, "Internal error removing locks of dead session", error,
                           details);
            });
    }
}

// Returns how many connections without a login are allowed. The limit grows with MaxConnections,
// because all users connect at once after a restart of the server.
std::size_t TKarteiServerManager::MaxStrangers() const {
    // With MaxConnections at 100, this allows 120. The fixed part leaves room for connections when
    // MaxConnections is small or 0.
    return FewStrangers + FConfiguration.GetServer().MaxConnections;
}

// Skips open files.
void TKarteiServerManager::DeleteMemoryFiles(const std::string& mask) {
    for (const std::string& name : FEngine.Files.GetFileNames(mask, true, true, true))
        FEngine.Files.DeleteFile(name, true);
}

std::unique_ptr<TKarteiEngineServer> CreateServerManager(TKarteiEngineManager& engine) {
    return std::make_unique<TKarteiServerManager>(engine);
}

// Server() is dereferenced first, so it must not be null. For another kind of server, the cast to
// a reference throws std::bad_cast.
TKarteiServerManager& ServerManagerOf(const TKarteiEngineManager& engine) {
    return dynamic_cast<TKarteiServerManager&>(*engine.Server());
}

} // namespace kartei
