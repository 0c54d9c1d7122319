// What an official has typed or chosen for a runner: a finish time, a result code, or both.
#pragma once

#include "data/race/RaceLegs.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <optional>

// std::nullopt means that the official hasn't entered this value.
struct TManualResult {
    std::optional<int> Ziel = {}; // Zeit::Keine deletes it
    std::optional<int> NCKen = {};

    // Returns the time to store, or std::nullopt if the stored time stays. If the official has set
    // or withdrawn a result code and emptied the time, only the code is meant, and the time stays.
    std::optional<int> ZielToStore(const TRaceZeit& stored) const;
    // Returns whether the runner would lose his time. Ask the official before you store such a
    // result.
    bool ClearsZiel(const TRaceZeit& stored) const;
};

// Stores the result for the current runner of teilnStDB. teilnDB must be on his team, and katDB on
// its class.
//
// A time alone doesn't change a result code that people have set. A code that followed from the
// card follows it again (ManualDecision.h). If the runner hasn't started, the runners who wait for
// him haven't either.
//
// Calls isValid() when other PCs can't change teams or settings any more. If that returns false,
// stores nothing and returns false. Otherwise the result is on the disk afterwards. If the function
// throws, nothing has changed.
bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid);
