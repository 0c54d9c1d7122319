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

// Stores the punch for teilnStDB's current runner. His team and class must be the current records
// of teilnDB and katDB. Replaces the runner's former punch at this control or at any station of
// this type. If the competition's settings say so, a finish punch also replaces the official
// finish.
//
// Returns the replaced or deleted time, which may be Zeit::Keine, or std::nullopt if there was no
// punch to delete. If it throws, nothing has changed.
std::optional<int> StoreManualPunch(const TQVWKDaten& wk, TKarteiTable& teilnDB,
                                    TKarteiTable& teilnStDB, TDataSet& katDB,
                                    const TManualPunch& typed);
