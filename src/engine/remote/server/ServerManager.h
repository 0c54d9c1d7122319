// The database server: its listeners, configuration and client sessions. Any thread may call it.
//
// To run the engine as a server, the program links this library and sets, before the engine starts:
//
//     engine.CreateServer = CreateServerManager;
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

    TKarteiEngineManager& Engine() const { return FEngine; } // also has the server's settings
    TKarteiServerConfiguration& Configuration() { return FConfiguration; }
    TKarteiEventScheduler& Scheduler() { return FScheduler; }
    const std::string& EncryptionPassword() const;

    // Only the engine manager calls these functions. Open() reads the configuration and starts the
    // timers, but no listener. Close() ends all threads and sessions, then rethrows any exception
    // of OnServerStop.
    void Open() override;
    void Close() override;

    // Listeners. Stopping one ends its connections, but the clients can resume their sessions. A
    // listener can't be started or stopped from one of its own connections.

    void StartMainServer() override;
    void StopMainServer();
    void StartAdminServer() override { Start(AdminPort); }
    void StopAdminServer() override { Stop(AdminPort); }
    const TKarteiServerSocket& Listener(TKarteiPort port) const { return FListeners[port].Socket; }
    int PortNumber(TKarteiPort port) const; // if the setting is 0, the port that was chosen

    void RunAdminCall(TKarteiRequestCode code, TKarteiUnpacker& in, TKarteiPacker& out) override;
    std::int64_t GetUpTime() const; // seconds; -1 while the main listener is stopped
    double GetMemoryUsage() const { return 0; }
    // Also adjusts the timer for dead sessions. So a handler of that timer must not call this.
    void ModifyServer(TKarteiServerSettings settings);

    // The log. Entries go to the host program's handler, whose exceptions are ignored. LogEvent()
    // adds the time, server version and request name.

    void LogEvent(TLogCategory category, TLogEventType eventType, const std::string& text,
                  TKarteiLogRecord details = {});
    void LogFailure(TLogEventType eventType, const std::string& text, const std::exception& error,
                    const TKarteiLogRecord& details = {}); // as "text [message]"
    int GetLogCount();
    TKarteiLogRecord GetLogRecord(int number);

    // Sessions of the main port

    int GetServerSessionCount() const;
    int GetConnectedServerSessionCount() const;
    std::optional<TKarteiSessionInfo> GetServerSessionInfo(int sessionNum) const; // from 1
    // Return false if there is no such session. Throw KARTEI_SESSIONLOCK if the session stays busy.
    bool DisconnectServerSession(int handle);
    bool RemoveServerSession(int handle);
    void RemoveDeadSessions(); // called by a timer
    // Called by a timer. Ends connections whose login takes too long. Releases the locks of
    // sessions that have had no connection for LockTime, but keeps their tables open.
    void CleanUpConnections();
    std::chrono::milliseconds LockTime = std::chrono::minutes(3);
    void DeleteMemoryFiles(const std::string& mask);

    // These functions are for the connection threads. Sessions in arguments must be locked.

    TKarteiSessionTable& Sessions() { return FSessions; }
    TKarteiStrangers& Strangers(TKarteiPort port) { return FListeners[port].Strangers; }
    std::size_t MaxStrangers() const;
    bool CheckMaxConnections() const;                            // whether another user may connect
    TKarteiSeat TryAcquireSeat();                                // nullptr if the server is full
    void DisconnectOrRemoveSession(TKarteiBaseSession& session); // frees it if nobody is logged in
    void RemoveSession(TKarteiBaseSession& session);

private:
    struct TListener {
        TKarteiCriticalSection Section; // held while starting and stopping
        TKarteiServerSocket Socket;
        TKarteiStrangers Strangers;
    };

    std::unique_lock<TKarteiCriticalSection> LockListener(TKarteiPort port);
    std::string ServerAddressText(TKarteiPort port) const;
    void Start(TKarteiPort port, const std::function<void()>& onStarted = {});
    void Stop(TKarteiPort port, const std::function<void()>& onStopped = {});
    void StopAll();

    void LogConnectionClosed(TKarteiBaseSession& session);
    void FreeSession(TKarteiBaseSession& session);
    void RemoveDeadSessions(TKarteiPort port);
    void RollbackDeadSessions();

    TKarteiEngineManager& FEngine;
    TKarteiCriticalSection FLogSection;
    TKarteiServerConfiguration FConfiguration;
    std::atomic<int> FTakenSeats = 0;
    TKarteiSessionTable FSessions;
    TListener FListeners[2];
    static constexpr std::int64_t Stopped = -1;
    std::atomic<std::int64_t> FStartTime = Stopped; // ms on the steady clock
    std::mutex FTimerSection;
    TKarteiThreadTimer FDeadSessionTimer;
    TKarteiThreadTimer FConnectionTimer;
    TKarteiEventScheduler FScheduler{*this};
};

std::unique_ptr<TKarteiEngineServer> CreateServerManager(TKarteiEngineManager& engine);
// The engine must run as a server.
TKarteiServerManager& ServerManagerOf(const TKarteiEngineManager& engine);

} // namespace kartei
