// The starts of a restarted leg, as plain values: the teams go in the order and with the gaps of
// their totals so far. Those too far behind, or without a total, go into the leg's mass start.
//
// Runners go by the list that was printed: once the restart is under way nothing but its own time
// moves those starts.
#pragma once

#include "data/race/RaceKat.h"
#include "reports/window/ListFields.h"

#include <QDateTime>

struct TRestartTeam {
    int IdNr = 0;
    int Gesamt = Zeit::Keine;   // after the leg before the restart
    int NCKen = 0;              // so far
    int Handover = Zeit::Keine; // the finish of the leg before
    int Ziel = Zeit::Keine;     // of the restarted leg
    int Start = Zeit::Keine;    // of it: a time, Zeit::Notstart or none

    bool IsStillRunning() const {
        return Gesamt >= Zeit::Keine && NCKen == 0;
    } // still on the course
    // From when the leg had no restart yet.
    bool HasHandoverStart() const { return Start < Zeit::Keine && Start == Handover; }
    bool HasStart() const {
        return Start == Zeit::Notstart || (Start < Zeit::Keine && !HasHandoverStart());
    }
    // He was back before anybody restarted, and doesn't run again.
    bool HasRunBefore(int restartZ) const {
        return HasHandoverStart() && Start < Ziel && Ziel <= restartZ;
    }
};
using TRestartTeams = std::vector<TRestartTeam>;

// Its time has passed, or somebody is back: who has started has started.
bool IsRestartUnderWay(const TRestartTeams& teams, int restartZ,
                       const QDateTime& now = QDateTime::currentDateTime());

// The total from which the gaps count: the best one, also of a team out of competition. A mark when
// there is none.
int LeaderGesamt(const TRestartTeams& teams);
// That of the list by which most of them start; without such starts the present one.
int ListedLeaderGesamt(const TRestartTeams& teams, int restartZ);

// Nobody restarts before its time. Zeit::Keine when any of them is no time.
int RestartZeit(int restartZ, int gesamt, int leader);
// A time, Zeit::Notstart, or none for a team whose first runner didn't start.
int ComputeRestartStart(const TRestartTeam& team, int restartZ, int restartL, int leader);

// Whom the calculation would give another start than he has. Who has none isn't among them.
struct TChangedStart {
    int IdNr;
    int Start, NewStart; // as they count; Zeit::Keine in a mass start without a time

    QString Text(const TListStyle& style) const; // "12:03:00 -> 12:01:00"
};
std::vector<TChangedStart> FindChangedStarts(const TRestartTeams& teams, const TRaceKat& kat,
                                             int lNr);
