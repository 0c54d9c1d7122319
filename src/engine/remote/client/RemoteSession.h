// The remote side of a session: its connection to a database server, and the requests over it.
//
//     remote.Call(REQUEST_ROLLBACKTRANS, databaseID);
//     const bool exists = remote.Ask<bool>(REQUEST_TABLEEXISTS, databaseID, tableName);
//     remote.Call({REQUEST_UPGRADETABLE, {.OnLog = onLog}}, cursorID, tableName, false, true);
//
// Any thread may send requests; they run one after the other. After a lost connection, the next
// request resumes the session on the server, with everything that it has open.
#pragma once

#include "engine/remote/client/ClientConnection.h"
#include "engine/remote/protocol/Callbacks.h"
#include "engine/remote/protocol/Handshake.h"
#include "engine/session/ServerLink.h"
#include "engine/support/RequestCodes.h"
#include "engine/support/errors/EngineError.h"
#include "engine/support/threads/CriticalSection.h"
#include "engine/support/threads/ThreadTimer.h"

#include <deque>
#include <map>

namespace kartei {

struct TKarteiRemoteTable;

struct TKarteiCall {
    TKarteiRequestCode Code;
    TKarteiCallbacks Callbacks = {}; // OnPassword, OnProcedureProgress and OnFilter are ignored
    // True if the request must not be repeated, for example because it takes a lock.
    bool NeverRepeat = false;
    int CursorID = 0; // 0 if there is none
};

class TKarteiRemoteSession final : public TKarteiServerLink {
public:
    explicit TKarteiRemoteSession(TKarteiSessionManager& session);
    ~TKarteiRemoteSession() override; // disconnects; without a logout the server keeps the session

    TKarteiRemoteSettings Settings() const;
    // While connected or logged in, changes only the settings that take effect at once.
    void SetChangeableSettings(const TKarteiRemoteSettings& settings);
    void SetEvents(TKarteiRemoteEvents events);

    // The connection. If the server refuses, these functions throw its error code. Any failure
    // disconnects the session.

    void Open(); // Connect, Login and SetSessionParams
    void Connect();
    void Login();
    void Logout(); // never throws
    void Disconnect();
    void CheckForConnection(bool interactive);    // reconnects; EAbort if OnReconnect declines
    void ChaosDisconnect() { FConnection.Cut(); } // simulates a broken line; for any thread

    bool Connected() const;
    bool LoggedIn() const { return FLoggedIn; }
    std::string GetRemoteLocation() const; // server's name in error messages
    int RemoteID() const { return FRemoteID; }
    TKarteiVersion RemoteEngineVersion() const { return FRemoteEngineVersion; }
    int RemoteEngineBuildNumber() const { return FRemoteEngineBuildNumber; }

    // Requests; for the values see protocol/Items.h. These functions throw the server's errors.
    //
    // A request that wasn't sent completely is sent once more after a reconnect. If only the reply
    // is lost, the request is repeated if RepeatableRequests() has its code; otherwise the call
    // throws KARTEI_REMOTECOMMLOST. A callback's handler may send requests only if the server waits
    // for the handler's answer.

    template <class... T>
    TKarteiUnpacker Call(const TKarteiCall& call, const T&... values) {
        return SendReceive(call, TKarteiPacker(FRemoteEngineVersion).Pack(values...));
    }
    template <class... T>
    TKarteiUnpacker Call(TKarteiRequestCode code, const T&... values) {
        return Call(TKarteiCall{code}, values...);
    }
    template <class... TResult, class... T>
    auto Ask(TKarteiRequestCode code, const T&... values) {
        return Call(code, values...).template Get<TResult...>();
    }
    TKarteiUnpacker SendReceive(const TKarteiCall& call, const TKarteiPacker& body);
    bool IsAnswering() const { return FState == TState::Answering; }

    // Closes or unlocks the server's object with the number `id`. If the server can't be reached,
    // does this before the next request. Throws other failures.
    void ReleaseOnServer(TKarteiRequestCode code, int id);
    void QueueRelease(TKarteiRequestCode code, int id) { FQueuedReleases.push_back({code, id}); }

    // Blocks other threads' requests while the returned lock exists.
    [[nodiscard]] std::unique_lock<TKarteiCriticalSection> StartRemoteRequest() const {
        return std::unique_lock(FSessionLock);
    }

    // Sends the session manager's settings if they have changed. Each request begins with this.
    void SetSessionParams();
    void RemoveAllRemoteMemoryTables(); // for all processes on this computer

    // Passwords, databases and transactions

    [[noreturn]] void Raise(std::uint16_t errorCode, TKarteiErrorNames names = {}) const override;
    void AddPassword(std::string_view text) override;
    void DeletePassword(std::string_view text) override;
    void DeleteAllPasswords() override;
    TDatabase OpenDatabase(std::string_view name, bool keepTablesOpen) override;
    void CloseDatabase(int id) override;
    std::vector<std::string> ListTableNames(int id) override;
    bool TableExists(int id, const std::string& tableName) override;
    void StartTransaction(int id, const std::vector<std::string>& tableNames) override;
    void CommitTransaction(int id, bool forceFlush) override;
    void RollbackTransaction(int id) override;
    void TablesChanged() override { FChanges++; }

    // For the session's cursors

    std::shared_ptr<TKarteiRemoteTable> Table(int databaseID, std::string_view tableName);
    void SetFilter(int cursorID, TKarteiFilterAnswerer onFilter); // nullptr removes it
    unsigned Changes() const { return FChanges; }

private:
    enum class TState { Idle, Exchanging, Answering };

    void SendQueuedReleases();
    TKarteiUnpacker SendOrRepeat(const TKarteiCall& call, const TKarteiPacker& body);
    bool RecordPassesFilters(const TKarteiCall& call, const TKarteiFilterQuestion& question) const;
    std::optional<TKarteiMessage> Exchange(const TKarteiCall& call, const TKarteiPacker& body,
                                           bool& wasSent);
    bool TryAnswerCallback(const TKarteiCall& call, TKarteiUnpacker& callback);
    TKarteiMessage Handshake(TKarteiRequestCode code, const TKarteiPacker& body);
    void CheckForException(TKarteiMessage& reply, const std::string& userName = {}) const;

    void OpenConnection(TTraceEventType kind);
    void HandleReconnect();
    void Reconnect();
    void EnsureCredentialsOrAbort(bool wereRefused);
    void UpdatePingTimer();
    void Ping();

    TKarteiSessionManager& FSession;
    mutable TKarteiCriticalSection FSessionLock;
    TKarteiRemoteSettings FSettings;
    TKarteiRemoteEvents FEvents;
    TKarteiClientConnection FConnection;
    TState FState = TState::Idle;

    TKarteiClientIdentity FIdentity;
    std::int32_t FRemoteID = 0;
    TKarteiVersion FRemoteEngineVersion = 0;
    std::int32_t FRemoteEngineBuildNumber = 0;
    std::string FRemoteUniqueID;
    std::atomic<bool> FLoggedIn = false;
    bool FReconnectStopAsking = false;
    std::optional<TKarteiSessionParams> FSentParams;

    std::deque<std::pair<TKarteiRequestCode, int>> FQueuedReleases;
    std::map<std::pair<int, std::string>, std::shared_ptr<TKarteiRemoteTable>> FTables;
    std::map<int, TKarteiFilterAnswerer> FFilters;
    unsigned FChanges = 0;

    TKarteiThreadTimer FPingTimer;
};

// Makes the session remote or local. Does nothing while it is connected or has databases open.
void SwitchRemote(TKarteiSessionManager& session, bool value);

} // namespace kartei
