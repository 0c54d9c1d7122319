// Starts and stops the program's only table engine, and checks its settings.
//
// main() owns this object as long as the program runs.
#pragma once

#include "engine/session/EngineManager.h"
#include "engine/support/threads/CriticalSection.h"

#include <functional>

namespace kartei {

class TKarteiEngineInstance {
public:
    TKarteiEngineInstance();
    ~TKarteiEngineInstance(); // stops the engine
    TKarteiEngineInstance(const TKarteiEngineInstance&) = delete;
    TKarteiEngineInstance& operator=(const TKarteiEngineInstance&) = delete;

    TKarteiEngineManager& Handle() { return FManager; }

    // SetActive() starts or stops the engine, and its server if there is one. If a port is in use,
    // it throws, but the engine runs. Handlers on a server's threads must never stop the engine.
    bool Active() const;
    void SetActive(bool value);
    void CheckActive() const; // this and the next one throw EDatabaseError
    void CheckInactive() const;

    // SetSettings() needs an inactive engine, unless nothing changes. It corrects invalid values,
    // or keeps the old ones.
    const TKarteiEngineSettings& Settings() const { return FManager; }
    void SetSettings(TKarteiEngineSettings settings);

    // Whether datasets count only the records that pass their filters. Can be changed at any time.
    bool FilterRecordCounts = true;

    std::function<void()> OnStartup;       // before the engine starts
    std::function<void()> OnCloseSessions; // before the engine stops, while all tables are open
    std::function<void()> OnShutdown;      // after the engine has stopped

private:
    TKarteiCriticalSection FSection; // held while the engine starts or stops
    TKarteiEngineManager FManager;
};

// Throws EDatabaseError if the program has no engine.
TKarteiEngineInstance& EngineInstance();

} // namespace kartei
