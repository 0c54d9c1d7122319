// The punches that were read out of the memories of control stations: the tables SIPunch and
// SIStation. Failures are raised.
//
// A punch's competition time is computed from its day and time whenever it is read here. The stored
// WKZeit is wrong once the zero time has changed: don't show it.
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
    int Boardnumber = 0; // of its station, as the next two
    int CodeNr = 0;
    int ModeId = 0; // GetSIModeOpTyp tells what that makes of the punch
    int ChipNr = 0;
    int WKZeit = Zeit::Keine; // or the mark of a station's error
    int CodeTag = -1;         // weekday and time of day, as the station's clock had them
    int CodeZeit = Zeit::Keine;
};
using TStationPunches = std::vector<TStationPunch>;

// The one that the table stands on. zeiten is any TChipSatz of the competition.
TStationPunch ReadStationPunch(const TDataSet& siPunchDB, const TChipSatz& zeiten);

TStationPunches ReadStationPunches(const TQVWKDaten& wk); // in the order of their storing

struct TStoredPunches {
    int Inserted = 0;
    int Updated = 0; // they were there from an earlier reading, and have been written again
};
// Stores a station's memory in batches, between which onStep hears how many are done. The station
// gets its record last. The tables only say where; they needn't be open.
TStoredPunches StoreStationPunches(const TKarteiTable& siPunchDB, const TKarteiTable& siStationDB,
                                   const TPostenDaten& station,
                                   std::span<const TBaseOnlineStempel> punches,
                                   const std::function<void(int done)>& onStep);

void UpdateWKZeiten(const TQVWKDaten& wk); // the stored ones, where they differ
// All or none; those that are gone already are passed over.
void DeleteStationPunches(const TQVWKDaten& wk, const std::vector<int>& idNrs);
