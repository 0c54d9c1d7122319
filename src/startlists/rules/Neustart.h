// Restarts of later legs (RestartTeams.h): what is stored of them.
//
// The start of each team stands in its Start of the leg. What the calculation gave, a time or
// Zeit::Notstart, stands in TeilnSt::Start of the leg's own runner too, whoever that is. So whoever
// is in the mass start without that was put there by a person. When his team gets a class that
// lacks this mass start, FormerNotstart stands there until it is back in one that has it.
//
// What is changed is on the disk afterwards, or nothing is; failures are raised.
#pragma once

#include "data/rules/TableChanges.h"
#include "startlists/rules/RestartTeams.h"
#include "startlists/rules/StartPlan.h"

#include <optional>

inline constexpr int FormerNotstart = Zeit::Notstart + 1;

// --- The restarts of a class ---

bool PruefeNeustartFolge(const TRaceKat& kat); // each is later than the one before
inline constexpr char NeustartFolgeFehler[] = "Unzulaessige Reihenfolge der Neustarts";
QStringList NeustartHinweise(const TRaceKat& kat, int lNr); // what it lacks; translated
// Of teams that were put into a mass start without a time, and of those that would get another
// start by now. Their number follows.
inline constexpr char OhneNotstartText[] =
    "Ohne Startzeit, denn die Strecke hat keinen Notstart (Fenster \"Notstart\")";
inline constexpr char AndereStartzeitText[] =
    "Neu berechnet gaebe es eine andere Startzeit (Fenster \"Neustart\")";

// Nobody starts after the mass start of his leg. So that one can keep its distance from a restart
// that is moved, and takes along the mass starts that it would overtake.
void MoveNeustart(TRaceKat& kat, int lNr, int restartZ, TFollowingStarts notstart);

// Of the class that the table stands on; Zeit::Keine for none. The starts of its teams move along
// with the time, as in a mass start.
//
// A leg that had no restart loses its handovers: nobody who could restart has a start there until
// it is calculated, unless it is the restart that was removed there. One that has none any more
// gets them back, but once a team has finished it, starts that were calculated stay.
void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int restartL,
                   TFollowingStarts notstart = TFollowingStarts::Stay);
// The same for all restarts of that class, by so many hundredths: when its first start is moved.
void ShiftNeustarts(TKarteiTable& katDB, int by);
// In every leg of every class; their order isn't mended.
void MoveNeustart(const TKarteiTable& katDB, int from, int to,
                  TFollowingStarts notstart = TFollowingStarts::Stay);

// --- The starts of its teams ---

// Of the class that katDB stands on, without vacant places that never finished a leg.
TRestartTeams ReadRestartTeams(TKarteiTable& katDB, int lNr);

// The tables in which they are stored.
struct TStartTables {
    explicit TStartTables(const TKarteiTable& source); // any one of the competition

    // Where they differ from what the team has.
    void Put(const TRestartTeam& team, int lNr, int start, int berechnet);

    TOwnTable Teams, Runners;
};

// What people have answered so far; without an answer the calculation stops and asks.
struct TNeustartAntworten {
    bool MayBeIncomplete = false;
    std::optional<bool> KeepFixed = {}; // in the mass start
    std::optional<bool> TakeNeue = {};  // they went by the new starts
};
struct TNeustartResult {
    enum TKind {
        Done,
        NoKat,      // with all others nothing was written
        NoRestart,  // the leg has none any more
        Incomplete, // a team that has no start yet is still out
        HasFixed,   // people have put teams into the mass start whom it would let restart
        HasNeue,    // the restart is under way, and it would give teams another start
    };
    TKind Kind;
    std::vector<int> Fixed = {};        // these, by their IdNr
    std::vector<TNeuerStart> Neue = {}; // and those
    int Restarted = 0;                  // teams, with their gap
    int ImNotstart = 0;                 // also those whose gap leads behind it
    std::vector<int> OhneStart = {};    // of those, when the leg has no mass start
};
// All starts anew until the restart is under way; then it gives one to whoever has none, and leaves
// the others. Reads, calculates and stores in one transaction, so that no finish comes in between.
TNeustartResult BerechneNeustart(TKarteiTable& katDB, int katNr, int lNr,
                                 const TNeustartAntworten& antworten);
