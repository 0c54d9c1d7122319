// The remote side of a session: its connection to a database server, and the requests over it.
//
//     remote.Call(REQUEST_ROLLBACKTRANS, databaseID);
//     const bool exists = remote.Ask<bool>(REQUEST_TABLEEXISTS, databaseID, tableName);
//     remote.Call({REQUEST_UPGRADETABLE, {.OnLog = onLog}}, cursorID, tableName, false, true);
//
// The session manager owns it. Requests go one at a time, from whichever thread. After a lost
// connection the next request takes the session on the server over again, with all it has open.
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
    TKarteiCallbacks Callbacks = {}; // passwords and a procedure's progress go to the session
    bool NeverRepeat = false;        // whatever its rule says: with these values it takes a lock
    int CursorID = 0;                // of a request about one
};

class TKarteiRemoteSession final : public TKarteiServerLink {
public:
    explicit TKarteiRemoteSession(TKarteiSessionManager& session);
    ~TKarteiRemoteSession() override; // disconnects; without a logout the server keeps the session

    TKarteiRemoteSettings Settings() const;
    // Between connect and logout those that hold from the next connect on stay as they are.
    void SetSettings(const TKarteiRemoteSettings& settings);
    void SetEvents(TKarteiRemoteEvents events);

    // The connection. A refusal raises the server's code; whatever fails leaves it disconnected

    void Open(); // Connect, Login and SetSessionParams
    void Connect();
    void Login();
    void Logout(); // never raises
    void Disconnect();
    void CheckForConnection(bool interactive);    // reconnects; EAbort when OnReconnect declines
    void ChaosDisconnect() { FConnection.Cut(); } // as a broken line would; from any thread

    bool Connected() const;
    bool LoggedIn() const { return FLoggedIn; }
    std::string GetRemoteLocation() const; // by which errors name the server
    int RemoteID() const { return FRemoteID; }
    TKarteiVersion RemoteEngineVersion() const { return FRemoteEngineVersion; }
    int RemoteEngineBuildNumber() const { return FRemoteEngineBuildNumber; }

    // Requests; for the values see protocol/Items.h. The server's error is raised here.
    //
    // A request that didn't go out completely is sent once more, after a reconnect. One whose reply
    // is lost may have been carried out: it is repeated only where its rule allows that, and else
    // raises KARTEI_REMOTECOMMLOST. A handler may make requests only while it is asked something.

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

    // For requests that give up what the object with that number holds. Where the server can't be
    // reached they are owed: they go before the next request. Other failures are raised.
    void GiveBack(TKarteiRequestCode code, int id);
    void Owe(TKarteiRequestCode code, int id) { FOwed.push_back({code, id}); }

    // Keeps the requests of other threads out as long as the result lives.
    [[nodiscard]] std::unique_lock<TKarteiCriticalSection> StartRemoteRequest() const {
        return std::unique_lock(FSessionLock);
    }

    // Sends the session manager's settings if the server doesn't have them. Each request does so
    // first, too.
    void SetSessionParams();
    void RemoveAllRemoteMemoryTables(); // of this computer

    // Passwords, databases and transactions, for the session manager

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
    void SetFilter(int cursorID, TKarteiFilterAnswerer onFilter); // null takes it away
    unsigned Changes() const { return FChanges; }

private:
    enum class TState { Idle, Exchanging, Answering };

    void SendOwed();
    TKarteiUnpacker SendOrRepeat(const TKarteiCall& call, const TKarteiPacker& body);
    bool AskFilter(const TKarteiCall& call, const TKarteiFilterQuestion& question) const;
    std::optional<TKarteiMessage> Exchange(const TKarteiCall& call, const TKarteiPacker& body,
                                           bool& wasSent);
    bool Answer(const TKarteiCall& call, TKarteiUnpacker& callback);
    TKarteiMessage Handshake(TKarteiRequestCode code, const TKarteiPacker& body);
    void CheckForException(TKarteiMessage& reply, const std::string& userName = {}) const;

    void OpenConnection(TTraceEventType kind);
    void HandleReconnect();
    void Reconnect();
    void AskForCredentials(bool wereRefused);
    void RestartPing();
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

    std::deque<std::pair<TKarteiRequestCode, int>> FOwed;
    std::map<std::pair<int, std::string>, std::shared_ptr<TKarteiRemoteTable>> FTables;
    std::map<int, TKarteiFilterAnswerer> FFilters;
    unsigned FChanges = 0;

    TKarteiThreadTimer FPingTimer;
};

// Changes nothing while the session is connected, or has databases open.
void SwitchRemote(TKarteiSessionManager& session, bool value);

} // namespace kartei
