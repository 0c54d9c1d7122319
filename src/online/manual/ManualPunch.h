// Stores a radio punch that an official has typed. Never shows a message box.
#pragma once

#include "data/competition/QVWKDaten.h"

#include <optional>

// Returns the type of the station with this code, else OpTyp::Control if the class has a radio
// control with it, else std::nullopt.
std::optional<int> FindFunkpostenOpTyp(TDataSet& spKatDB, int katNr, int codeNr);

struct TManualPunch {
    int opTyp;
    int CodeNr;
    int WKZeit; // Zeit::Keine deletes the punch
};

// Stores the punch of teilnStDB's current runner, and deletes his former punch at the same control
// or type of station. If `typed` has no time, only deletes the former punch. If the competition's
// settings say so, a finish punch also replaces the official finish.
//
// The runner's team and class must be the current records of teilnDB and katDB. Returns the former
// time, Zeit::Keine if there was none, or std::nullopt if there was nothing to delete. If it
// throws, nothing has changed.
std::optional<int> StoreManualPunch(const TQVWKDaten& wk, TKarteiTable& teilnDB,
                                    TKarteiTable& teilnStDB, TDataSet& katDB,
                                    const TManualPunch& typed);
