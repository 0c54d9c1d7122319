// Computes the starts of a restarted leg from plain values. The teams start in the order of their
// totals so far, with the same gaps. Teams without a total or with too large a gap start in the
// leg's mass start.
//
// Runners start by the printed list. So once the restart is under way, their starts change only if
// the time of the restart changes.
#pragma once

#include "data/race/RaceKat.h"
#include "reports/window/ListFields.h"

#include <QDateTime>

struct TRestartTeam {
    int IdNr = 0;
    int Gesamt = Zeit::Keine;   // after the leg before the restart
    int NCKen = 0;              // result code so far
    int Handover = Zeit::Keine; // finish of the previous leg
    int Ziel = Zeit::Keine;     // finish of the restarted leg
    int Start = Zeit::Keine;    // of the restarted leg: a time, Zeit::Notstart or Zeit::Keine

    bool IsStillRunning() const { return Gesamt >= Zeit::Keine && NCKen == 0; }
    // Returns whether the start was stored when the leg had no restart yet.
    bool HasHandoverStart() const { return Start < Zeit::Keine && Start == Handover; }
    bool HasStart() const {
        return Start == Zeit::Notstart || (Start < Zeit::Keine && !HasHandoverStart());
    }
    // Returns whether the runner finished the leg before the restart. He doesn't start again.
    bool HasRunBefore(int restartZ) const {
        return HasHandoverStart() && Start < Ziel && Ziel <= restartZ;
    }
};
using TRestartTeams = std::vector<TRestartTeam>;

// Returns whether the time of the restart has passed or a runner has finished. Runners who have
// started keep their start.
bool IsRestartUnderWay(const TRestartTeams& teams, int restartZ,
                       const QDateTime& now = QDateTime::currentDateTime());

// Returns the best total, from which the gaps count. Teams out of competition count too. Returns a
// value above all times if no team has a total.
int LeaderGesamt(const TRestartTeams& teams);
// Returns the leader's total by which most teams have their start on the printed list. Returns
// LeaderGesamt() if no team has a start.
int ListedLeaderGesamt(const TRestartTeams& teams, int restartZ);

// Returns the start with the gap to the leader, but at least restartZ. Returns Zeit::Keine if a
// parameter isn't a time.
int RestartZeit(int restartZ, int gesamt, int leader);
// Returns a time or Zeit::Notstart. Returns Zeit::Keine if the team's first runner didn't start.
int ComputeRestartStart(const TRestartTeam& team, int restartZ, int restartL, int leader);

// A team to which a new calculation would give another start. Teams without a start don't count.
struct TChangedStart {
    int IdNr;
    int Start, NewStart; // Zeit::Keine in a mass start without a time

    QString Text(const TListStyle& style) const; // "12:03:00 -> 12:01:00"
};
std::vector<TChangedStart> FindChangedStarts(const TRestartTeams& teams, const TRaceKat& kat,
                                             int lNr);
