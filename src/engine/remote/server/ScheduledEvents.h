// Runs the events of a server's configuration when they are due, each on a thread of its own. What
// an event does is up to the host program (OnServerScheduledEvent).
#pragma once

#include "engine/remote/protocol/ConfigData.h"
#include "engine/support/threads/ThreadTimer.h"

#include <future>
#include <list>
#include <mutex>

namespace kartei {

class TKarteiServerManager;

// Times are local. An interval counts whole minutes of the clock from the start of the last run
// that completed, so it doesn't matter how long after its check that run began.
bool IsEventDue(const TKarteiEventSettings& settings, TKarteiDateTime lastRun, TKarteiDateTime now);

class TKarteiEventScheduler {
public:
    explicit TKarteiEventScheduler(TKarteiServerManager& server) : FServer(server) {}
    ~TKarteiEventScheduler() { Stop(); }

    void Start();                // checks once a minute from now on
    void Stop();                 // waits for the events that are running
    void CheckScheduledEvents(); // starts those that are due, and not still running

private:
    void StartScheduledEvent(const std::string& name);
    void Run(const std::string& name);
    void LogFailure(const std::string& name, const std::exception& error);

    TKarteiServerManager& FServer;
    TKarteiThreadTimer FTimer;
    std::mutex FSection; // of a check
    std::list<std::future<void>> FRuns;
};

} // namespace kartei
