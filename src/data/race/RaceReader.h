// Reads the stored race in one pass over each table. Only the class table moves to another record.
// Throws if a table can't be read.
//
//     const TRace race = ReadRace({teilnDB, teilnStDB, katDB, clubDB}, {.KatNr = 3});
#pragma once

#include "data/race/Race.h"

struct TRaceSources { // the tables must be open and without filters
    TDataSet& Teiln;
    TDataSet& TeilnSt;
    TDataSet& Kat;
    TDataSet& Club;
    TDataSet* Chip = nullptr;      // needed for TRaceScope::WithCards
    TDataSet* SpPunch = nullptr;   // optional: punches at radio controls
    TDataSet* PosReserv = nullptr; // optional: controls that replace others
};

struct TRaceScope {
    std::optional<int> KatNr; // only the teams of this class
    bool WithCards = false;
    bool IsProvisional = false; // a missing finish is no "Disqu" yet: see IsDisquForMissingFinish
    int NameLayout = 0;
    bool AllTeams = false; // also teams of the reserve class and of deleted classes
    bool Details = false;  // ids and further cards of runners; finish punches of cards
    // Finish punches are cut to this precision, like finish times from cards.
    TWKZeitFormat CalcZeitFormat = SSMMSSHH;

    bool operator==(const TRaceScope&) const = default;
};

TRace ReadRace(const TRaceSources& sources, const TRaceScope& scope);
// Reads the current team of the table Teiln again. TeilnSt must be filtered to the team's runners.
// Moves the tables Kat and Club to the team's class and club.
void RefreshCurrentTeam(TRace& race, const TRaceSources& sources, const TRaceScope& scope);

TRacePunch ReadPunch(TDataSet& spPunchDB); // reads the active record

// Returns whether the stored code "Disqu" only means that the card has no finish punch. Officials
// may still type the finish time. Returns false if a person has set the code (`isDecided`).
bool IsDisquForMissingFinish(const TRaceZeit& ziel, bool isDecided);

// --- Functions for teilnDB's current team. They move katDB to the team's class ---

TRaceKat ReadKatOfTeam(TDataSet& teilnDB, TDataSet& katDB); // AnzL is 0 if there is no class
TRaceLegs ReadLegsOfTeam(TDataSet& teilnDB, TDataSet& katDB);

// The times of the current runner of teilnStDB. teilnDB must be on the runner's team.
struct TRaceLauf {
    int Leg = 0;
    int Start = Zeit::Keine;
    TRaceZeit Ziel;
    TRaceZeit Einzel;
    TRaceZeit Gesamt; // the team's total after this leg
};
TRaceLauf ReadLauf(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB);
