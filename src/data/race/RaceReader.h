// Reads the race as it is stored from its tables, each in one pass. Only that of the classes is
// moved. Failures are raised.
//
//     const TRace race = ReadRace({teilnDB, teilnStDB, katDB, clubDB}, {.KatNr = 3});
//
// Whoever works on single records gets their times from the functions at the end.
#pragma once

#include "data/race/Race.h"

struct TRaceSources { // open, and without filters
    TDataSet& Teiln;
    TDataSet& TeilnSt;
    TDataSet& Kat;
    TDataSet& Club;
    TDataSet* Chip = nullptr;      // for cards
    TDataSet* SpPunch = nullptr;   // for the punches at radio controls
    TDataSet* PosReserv = nullptr; // for those at replacement controls
};

// What is wanted.
struct TRaceScope {
    std::optional<int> KatNr; // the teams of one class only
    bool WithCards = false;
    bool IsProvisional = false; // who lacks only his finish has no result yet: LacksOnlyFinish
    int NameLayout = 0;
    bool AllTeams = false; // also those of the reserve class, and of a class that is gone
    bool Details = false;  // of runners: their ids and further chips; of cards: their times
    // Finish punches are cut to it, as the finishes will be that are made of the cards.
    TWKZeitFormat CalcZeitFormat = SSMMSSHH;

    bool operator==(const TRaceScope&) const = default;
};

TRace ReadRace(const TRaceSources& sources, const TRaceScope& scope);
// Anew the team that Teiln stands on, and whose runners TeilnSt shows. Kat and Club are moved.
void RefreshTeam(TRace& race, const TRaceSources& sources, const TRaceScope& scope);

TRacePunch ReadPunch(TDataSet& spPunchDB); // of the active record

// A complete card without a finish is stored as "Disqu". As long as people are about to type his
// time, nobody has disqualified that runner, unless they have said so.
bool LacksOnlyFinish(const TRaceZeit& ziel, bool isDecided);

// --- Of the team that teilnDB stands on. katDB goes to its class when it stands on another one ---

TRaceKat ReadKatOfTeam(TDataSet& teilnDB, TDataSet& katDB); // without legs when there is none
TRaceLegs ReadLegs(TDataSet& teilnDB, TDataSet& katDB);

// Of the runner that teilnStDB stands on, and whose team teilnDB stands on.
struct TRaceLauf {
    int Leg = 0;
    int Start = Zeit::Keine;
    TRaceZeit Ziel;
    TRaceZeit Einzel;
    TRaceZeit Gesamt; // the team after this leg
};
TRaceLauf ReadLauf(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB);
