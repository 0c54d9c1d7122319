// A radio punch that an official has typed. Failures are raised; no box is shown.
#pragma once

#include "data/competition/QVWKDaten.h"

#include <optional>

// Of the station with that code, or OpTyp::Control for a radio control of the class; none when it
// is neither.
std::optional<int> FunkpostenOpTyp(TDataSet& spKatDB, int katNr, int codeNr);

struct TManualPunch {
    int opTyp;
    int CodeNr;
    int WKZeit; // Zeit::Keine deletes the punch
};

// For the runner that teilnStDB stands on, with teilnDB on his team and katDB on its class. It
// replaces his punch at that control, or at any station of that type. A finish punch is his
// official finish too where the competition says so, whatever finish he had.
//
// Returns the time that it has replaced, which may be Zeit::Keine; none when there is nothing to
// delete. It is on the disk afterwards; when it raises, nothing has changed.
std::optional<int> StoreManualPunch(const TQVWKDaten& wk, TKarteiTable& teilnDB,
                                    TKarteiTable& teilnStDB, TDataSet& katDB,
                                    const TManualPunch& typed);
