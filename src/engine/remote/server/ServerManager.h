// The database server: its two listeners, its configuration and the sessions of its clients.
//
// The engine manager has one while it runs as a server. For that a program links this library and
// says so before the engine starts:
//
//     engine.CreateServer = CreateServerManager;
//
// Any thread may call it. It keeps no log itself: each entry goes to the host program's handler.
#pragma once

#include "engine/remote/server/ScheduledEvents.h"
#include "engine/remote/server/SessionTable.h"
#include "engine/remote/server/Strangers.h"
#include "engine/remote/server/config/ServerConfiguration.h"
#include "engine/remote/sockets/ServerSocket.h"
#include "engine/session/EngineServer.h"
#include "engine/support/threads/ThreadTimer.h"

#include <optional>

namespace kartei {

class TKarteiServerManager final : public TKarteiEngineServer {
public:
    explicit TKarteiServerManager(TKarteiEngineManager& engine);
    ~TKarteiServerManager() override;

    TKarteiEngineManager& Engine() const { return FEngine; } // has the server's settings
    TKarteiServerConfiguration& Configuration() { return FConfiguration; }
    TKarteiEventScheduler& Scheduler() { return FScheduler; }
    const std::string& EncryptionPassword() const;

    // For the engine manager. Open reads the configuration and starts the timers, but no listener.
    // Close ends all threads and sessions; it raises what OnServerStop raises, when all is done.
    void Open() override;
    void Close() override;

    // Listeners. Stopping ends their connections, and keeps the sessions for their clients' return.
    // A listener can't be started or stopped from one of its own connections.

    void StartMainServer() override;
    void StopMainServer();
    void StartAdminServer() override { Start(AdminPort); }
    void StopAdminServer() override { Stop(AdminPort); }
    const TKarteiServerSocket& Listener(TKarteiPort port) const { return FListeners[port].Socket; }
    int PortNumber(TKarteiPort port) const; // where the setting is 0, the one that it has taken

    void RunAdminCall(TKarteiRequestCode code, TKarteiUnpacker& in, TKarteiPacker& out) override;
    std::int64_t GetUpTime() const; // seconds; -1 while the main listener is stopped
    double GetMemoryUsage() const { return 0; }
    // The configuration's, and the timer with it; so not from a handler that the timer calls.
    void ModifyServer(TKarteiServerSettings settings);

    // The log. Time, version and the request's name are filled in. What its handler raises is lost.

    void LogEvent(TLogCategory category, TLogEventType eventType, const std::string& text,
                  TKarteiLogRecord details = {});
    void LogFailure(TLogEventType eventType, const std::string& text, const std::exception& error,
                    const TKarteiLogRecord& details = {}); // as "text [message]"
    int GetLogCount();
    TKarteiLogRecord GetLogRecord(int number);

    // The sessions of the main port, as an administrator sees them

    int GetServerSessionCount() const;
    int GetConnectedServerSessionCount() const;
    std::optional<TKarteiSessionInfo> GetServerSessionInfo(int sessionNum) const; // from 1
    // False when there is no such session; KARTEI_SESSIONLOCK when it stays busy.
    bool DisconnectServerSession(int handle);
    bool RemoveServerSession(int handle);
    void RemoveDeadSessions(); // the timer's work
    // Of another timer: a session that has been without a connection for some minutes keeps what it
    // has open, but no longer what others wait for.
    void CheckConnections();
    std::chrono::milliseconds LockTime = std::chrono::minutes(3);
    void DeleteMemoryFiles(const std::string& mask);

    // For the connection threads. The sessions that they pass are locked

    TKarteiSessionTable& Sessions() { return FSessions; }
    TKarteiStrangers& Strangers(TKarteiPort port) { return FListeners[port].Strangers; }
    std::size_t MaxStrangers() const;
    bool CheckMaxConnections() const;                    // there is a seat
    TKarteiSeat TakeSeat();                              // none when the server is full
    void DisconnectSession(TKarteiBaseSession& session); // one without a user is freed
    void RemoveSession(TKarteiBaseSession& session);

private:
    struct TListener {
        TKarteiCriticalSection Section; // of starting and stopping
        TKarteiServerSocket Socket;
        TKarteiStrangers Strangers;
    };

    std::unique_lock<TKarteiCriticalSection> LockListener(TKarteiPort port);
    std::string Location(TKarteiPort port) const;
    void Start(TKarteiPort port, const std::function<void()>& onStarted = {});
    void Stop(TKarteiPort port, const std::function<void()>& onStopped = {});
    void StopAll();

    void LogClosed(TKarteiBaseSession& session);
    void FreeSession(TKarteiBaseSession& session);
    void RemoveDeadSessions(TKarteiPort port);
    void GiveUpLocks();

    TKarteiEngineManager& FEngine;
    TKarteiCriticalSection FLogSection;
    TKarteiServerConfiguration FConfiguration;
    std::atomic<int> FTakenSeats = 0;
    TKarteiSessionTable FSessions;
    TListener FListeners[2];
    static constexpr std::int64_t Stopped = -1;
    std::atomic<std::int64_t> FStartTime = Stopped; // milliseconds on a clock that nobody sets
    std::mutex FTimerSection;
    TKarteiThreadTimer FDeadSessionTimer;
    TKarteiThreadTimer FConnectionTimer;
    TKarteiEventScheduler FScheduler{*this};
};

std::unique_ptr<TKarteiEngineServer> CreateServerManager(TKarteiEngineManager& engine);
TKarteiServerManager& ServerManagerOf(const TKarteiEngineManager& engine); // one that is a server

} // namespace kartei
