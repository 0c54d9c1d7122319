// Reads and writes the punches from the memories of control stations: the tables SIPunch and
// SIStation.
//
// Computes the competition time of a punch from its day and time, since the stored WKZeit is wrong
// once the zero time has changed.
#pragma once

#include "chips/punches/OnlineStempel.h"
#include "chips/sportident/PostenDaten.h"

#include <functional>
#include <span>

class TChipSatz;
class TDataSet;
class TKarteiTable;
class TQVWKDaten;

struct TStationPunch {
    int IdNr = 0;
    int Boardnumber = 0; // the station's serial number
    int CodeNr = 0;
    int ModeId = 0; // GetSIModeOpTyp returns the kind of punch
    int ChipNr = 0;
    int WKZeit = Zeit::Keine; // or a value that marks a station's error
    int CodeTag = -1;         // weekday and time of day, by the station's clock
    int CodeZeit = Zeit::Keine;
};
using TStationPunches = std::vector<TStationPunch>;

// Reads the current record. `timeConverter` only converts the punch's time, so any TChipSatz of the
// competition will do.
TStationPunch ReadStationPunch(const TDataSet& siPunchDB, const TChipSatz& timeConverter);

TStationPunches ReadStationPunches(const TQVWKDaten& wk); // in the order in which they were stored

struct TStoredPunches {
    int Inserted = 0;
    int Updated = 0; // punches from an earlier reading, which were written again
};
// Stores a station's punches in batches. After each batch, calls onStep with the number of punches
// stored so far. The tables may be closed, since only their file names are used.
TStoredPunches StoreStationAndPunches(const TKarteiTable& siPunchDB,
                                      const TKarteiTable& siStationDB, const TPostenDaten& station,
                                      std::span<const TBaseOnlineStempel> punches,
                                      const std::function<void(int done)>& onStep);

void UpdateWKZeiten(const TQVWKDaten& wk); // corrects stored times that are wrong
// Deletes all of these punches or none. Ignores punches that are gone already.
void DeleteStationPunches(const TQVWKDaten& wk, const std::vector<int>& idNrs);
