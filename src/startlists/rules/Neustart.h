// Stores the chasing starts of all legs but the first. The teams start with the gaps between their
// totals (RestartTeams.h). The leg's field Start has the team's time, or Zeit::Notstart for the
// mass restart.
//
// If a function throws, it has stored nothing.
#pragma once

#include "data/rules/TableChanges.h"
#include "startlists/rules/RestartTeams.h"
#include "startlists/rules/StartPlan.h"

// --- The restarts of a class ---

bool PruefeNeustartFolge(const TRaceKat& kat); // whether each restart is later than the one before
inline constexpr char NeustartFolgeFehler[] = "Unzulaessige Reihenfolge der Neustarts";
QStringList NeustartWarnings(const TRaceKat& kat, int lNr);
// Captions for counts of teams.
inline constexpr char OhneNotstartText[] =
    "Ohne Startzeit, denn die Strecke hat keinen Notstart (Fenster \"Notstart\")";
inline constexpr char AndereStartzeitText[] =
    "Neu berechnet gaebe es eine andere Startzeit (Fenster \"Neustart\")";

// Moves the chasing start of leg lNr to `restartZ`. With TFollowingStarts::Move, moves the leg's
// mass restart by the same difference. If mass restarts of other legs are then in the wrong order,
// moves them too.
void MoveNeustart(TRaceKat& kat, int lNr, int restartZ, TFollowingStarts notstart);

// Stores the chasing start of leg lNr in the current class. Teams whose gap to the leader is above
// maxGap start in the mass restart.
//
// - If the chasing start is moved, calculated start times move with it.
// - If the chasing start is new, its runners have no start time until BerechneNeustart().
// - If restartZ is Zeit::Keine, runners start at the handover again. But if any team has already
//   finished the leg, calculated start times stay.
void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int maxGap,
                   TFollowingStarts notstart = TFollowingStarts::Stay);
// Call it after the start of the current class has moved by `by`.
void ShiftNeustartsOfKat(TKarteiTable& katDB, int by);
// Moves the chasing starts at `formerZeit` to `newZeit` in all classes. Doesn't check whether the
// chasing starts of a class are still in the order of its legs.
void MoveNeustartsAt(const TKarteiTable& katDB, int formerZeit, int newZeit,
                     TFollowingStarts notstart = TFollowingStarts::Stay);

// --- The starts of a class's teams ---

// Leaves out vacant places for which no runner has finished.
TRestartTeams ReadRestartTeams(TKarteiTable& katDB, int lNr);

struct TNeustartResult {
    enum TKind {
        Done,
        NoKat,      // nothing was written, as with the kinds below
        NoRestart,  // the leg has no restart any more
        Incomplete, // a team without a start is still on the course
    };
    TKind Kind;
    int Restarted = 0;                  // teams that start with their gap
    int ImNotstart = 0;                 // teams in the mass restart
    std::vector<int> WithoutStart = {}; // IdNrs of teams in a mass restart without a time
    // IdNrs of teams that no longer start in the mass restart, but at their own time, by their gap
    // to the leader.
    std::vector<int> Released = {};
    // Teams that keep their start although a new calculation gives another one.
    std::vector<TChangedStart> Kept = {};
};
// Calculates and stores the start times of a chasing start. If it has already begun, changes only
// teams without a start time. Teams still on the course start in the mass restart. If there are any
// and mayBeIncomplete is false, stores nothing and returns Incomplete.
TNeustartResult BerechneNeustart(TKarteiTable& katDB, int katNr, int lNr, bool mayBeIncomplete);
