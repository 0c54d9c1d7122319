// Starts a thread for each scheduled event that is due, and calls the host program's
// OnServerScheduledEvent there.
#pragma once

#include "engine/remote/protocol/ConfigData.h"
#include "engine/support/threads/ThreadTimer.h"

#include <future>
#include <list>
#include <mutex>

namespace kartei {

class TKarteiServerManager;

// Times are local. Intervals are counted in whole minutes since the start of the last completed
// run, so that a few seconds of delay don't matter.
bool IsEventDue(const TKarteiEventSettings& settings, TKarteiDateTime lastRun, TKarteiDateTime now);

class TKarteiEventScheduler {
public:
    explicit TKarteiEventScheduler(TKarteiServerManager& server) : FServer(server) {}
    ~TKarteiEventScheduler() { Stop(); }

    void Start();                // checks once a minute from now on
    void Stop();                 // waits for the events that are running
    void CheckScheduledEvents(); // starts events that are due and not running

private:
    void StartScheduledEvent(const std::string& name);
    void RunEvent(const std::string& name);
    void LogFailure(const std::string& name, const std::exception& error);

    TKarteiServerManager& FServer;
    TKarteiThreadTimer FTimer;
    std::mutex FSection; // held during a check
    std::list<std::future<void>> FRuns;
};

} // namespace kartei
