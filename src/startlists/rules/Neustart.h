// Restarts of later legs (RestartTeams.h): what is stored of them. The start of each team stands in
// its Start of the leg: a time, or Zeit::Notstart.
//
// What is changed is on the disk afterwards, or nothing is; failures are raised.
#pragma once

#include "data/rules/TableChanges.h"
#include "startlists/rules/RestartTeams.h"
#include "startlists/rules/StartPlan.h"

// --- The restarts of a class ---

bool PruefeNeustartFolge(const TRaceKat& kat); // each is later than the one before
inline constexpr char NeustartFolgeFehler[] = "Unzulaessige Reihenfolge der Neustarts";
QStringList NeustartWarnings(const TRaceKat& kat, int lNr); // what it lacks; translated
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
// it is calculated. One that has none any more gets them back, but once a team has finished it,
// starts that were calculated stay.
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

struct TNeustartResult {
    enum TKind {
        Done,
        NoKat,      // with all others nothing was written
        NoRestart,  // the leg has none any more
        Incomplete, // a team that has no start yet is still out
    };
    TKind Kind;
    int Restarted = 0;                  // teams, with their gap
    int ImNotstart = 0;                 // also those whose gap leads behind it
    std::vector<int> WithoutStart = {}; // of those, when the leg has no mass start; by their IdNr
    std::vector<int> Released = {};     // they were in the mass start, and maybe a person's choice
    std::vector<TChangedStart> Kept = {}; // they have started, and would get another start by now
};
// All starts anew until the restart is under way; then it gives one to whoever has none, and leaves
// the others. Whoever is still out goes into the mass start, if there may be such teams. It reads,
// calculates and stores in one transaction, so that no finish comes in between.
TNeustartResult BerechneNeustart(TKarteiTable& katDB, int katNr, int lNr, bool mayBeIncomplete);
