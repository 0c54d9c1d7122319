// Stores a radio punch that an official has typed. Shows no message box.
#pragma once

#include "data/competition/QVWKDaten.h"

#include <optional>

// Returns the type of the station with this code, OpTyp::Control if the class has a radio control
// with this code, or std::nullopt.
std::optional<int> FindFunkpostenOpTyp(TDataSet& spKatDB, int katNr, int codeNr);

struct TManualPunch {
    int opTyp;
    int CodeNr;
    int WKZeit;
};

// Stores the punch of teilnStDB's current runner, and deletes his former punch at the same control
// or type of station. If typed.WKZeit is Zeit::Keine, only deletes the former punch. If the
// competition's settings say so, a finish punch also replaces the official finish.
//
// The runner's team and class must be the current records of teilnDB and katDB. Returns the former
// time, or Zeit::Keine if there was none. Returns std::nullopt if there was nothing to do. If it
// throws, nothing has changed.
std::optional<int> StoreManualPunch(const TQVWKDaten& wk, TKarteiTable& teilnDB,
                                    TKarteiTable& teilnStDB, TDataSet& katDB,
                                    const TManualPunch& typed);
