// What an official has typed or chosen for a runner: a finish time, a result code, or both.
#pragma once

#include "data/race/RaceLegs.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <optional>

// A value is std::nullopt if the official hasn't entered it.
struct TManualResult {
    std::optional<int> Ziel = {}; // Zeit::Keine deletes it
    std::optional<int> NCKen = {};

    // Returns the time to store, or std::nullopt if the stored time stays. It stays if the official
    // has only set or withdrawn a result code.
    std::optional<int> ZielToStore(const TRaceZeit& stored) const;
    // Returns whether the runner would lose his stored time. If so, ask the user first.
    bool ClearsZiel(const TRaceZeit& stored) const;
};

// Stores the result for the current runner of teilnStDB, in one transaction. teilnDB must be on his
// team, and katDB on its class.
//
// A time alone doesn't change a result code that people have set (ManualDecision.h). If the typed
// code is "not started", also stores it for the runners who wait for this runner's handover.
//
// Calls isValid() while other PCs can't change teams or settings. If isValid() returns false,
// stores nothing and returns false.
bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid);
