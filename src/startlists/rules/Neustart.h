// Stores the restarts of all legs but the first. In a restart, the teams start with the gaps
// between their totals (RestartTeams.h). The leg's field Start has the team's time, or
// Zeit::Notstart for the mass restart.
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

// Moves the restart of leg lNr to `restartZ`. With TFollowingStarts::Move, the leg's mass restart
// moves by the same difference. Mass restarts of other legs move only if their order requires it.
void MoveNeustart(TRaceKat& kat, int lNr, int restartZ, TFollowingStarts notstart);

// Stores a restart in the current class: its time, or Zeit::Keine for none, and the gap to the
// leader above which teams start in the mass restart. Calculated starts move with the restart.
//
// - If the restart is new, runners who can restart have no start until it is calculated.
// - If the restart is removed, runners start at the handover again. But if a team has already
//   finished the leg, calculated starts stay.
void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int maxGap,
                   TFollowingStarts notstart = TFollowingStarts::Stay);
// Call it after the start of the current class has moved by the time `by`.
void ShiftNeustartsOfKat(TKarteiTable& katDB, int by);
// Moves the restarts at `from` to `to` in all classes, even if a class's restarts are then in the
// wrong order.
void MoveNeustartsAt(const TKarteiTable& katDB, int from, int to,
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
    // IdNrs of teams that no longer start in the mass restart.
    std::vector<int> Released = {};
    // Teams that keep their start although a new calculation gives another one.
    std::vector<TChangedStart> Kept = {};
};
// Calculates and stores the starts of a restart. If it has already begun, changes only teams
// without a start. If teams are still on the course, mayBeIncomplete decides: if true, they start
// in the mass restart; if false, nothing is stored and the result is Incomplete.
TNeustartResult BerechneNeustart(TKarteiTable& katDB, int katNr, int lNr, bool mayBeIncomplete);
