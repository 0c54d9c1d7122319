// What an official has typed or chosen for a runner: a finish time, a result code, or both.
#pragma once

#include "data/race/RaceLegs.h"
#include "tables/engine/KarteiTable.h"

#include <functional>
#include <optional>

// What isn't given merely stands there, and decides nothing.
struct TManualResult {
    std::optional<int> Ziel = {}; // Zeit::Keine deletes it
    std::optional<int> NCKen = {};

    // Nothing when his time stays. One that was emptied beside a result code isn't meant: the code
    // says something about the runner, and withdrawing it does so too.
    std::optional<int> ZielToStore(const TRaceZeit& stored) const;
    // He would have no time any more: the official is asked.
    bool ClearsZiel(const TRaceZeit& stored) const;
};

// Of the runner that teilnStDB stands on, with teilnDB on his team and katDB on its class.
//
// A time alone keeps the code that somebody has said; one that followed from his card follows it
// again (ManualDecision.h). When he hasn't started, neither have those who wait for him.
//
// It is on the disk afterwards; when it raises, nothing has changed. isValid is asked when nobody
// can change teams or settings any more: with false nothing is stored.
bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid);
