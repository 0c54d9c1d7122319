// The program's one table engine: starts and stops it, and keeps its settings sound.
//
// main owns it for the program's life. While it runs the settings are fixed, so a program that
// changes them stops the engine first.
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

    // A server starts and stops with it. Where a port is taken, starting raises and the engine runs
    // all the same. Handlers on a server's threads may ask and start, but never stop it.
    bool Active() const;
    void SetActive(bool value);
    void CheckActive() const; // these two raise EDatabaseError
    void CheckInactive() const;

    // Changes nothing when the settings are the present ones already. Else the engine must be
    // inactive; values that don't do are corrected, or the present ones stay.
    const TKarteiEngineSettings& Settings() const { return FManager; }
    void SetSettings(TKarteiEngineSettings settings);

    // Datasets count the records that pass their filters. May change at any time.
    bool FilterRecordCounts = true;

    std::function<void()> OnStartup;       // before the engine starts
    std::function<void()> OnCloseSessions; // before it stops, while all tables are still open
    std::function<void()> OnShutdown;      // after it has stopped

private:
    TKarteiCriticalSection FSection; // of starting and stopping
    TKarteiEngineManager FManager;
};

// Raises EDatabaseError while there is none.
TKarteiEngineInstance& EngineInstance();

} // namespace kartei
