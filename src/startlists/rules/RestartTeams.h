// Computes start times for a leg's chasing start. The teams start with the gaps between their
// totals. Teams without a total or with too large a gap start in the mass restart.
//
// Once the chasing start has begun, start times change only if it is moved, since runners start by
// the printed list.
#pragma once

#include "data/race/RaceKat.h"
#include "reports/window/ListFields.h"

#include <QDateTime>

struct TRestartTeam {
    int IdNr = 0;
    int Gesamt = Zeit::Keine;   // total before the restart
    int NCKen = 0;              // result code so far
    int Handover = Zeit::Keine; // finish of the previous leg
    int Ziel = Zeit::Keine;     // finish of the restarted leg
    int Start = Zeit::Keine;    // of the restarted leg: a time, Zeit::Notstart or Zeit::Keine

    bool IsStillRunning() const { return Gesamt >= Zeit::Keine && NCKen == 0; }
    // Returns whether Start still is the handover, as stored before the leg got a chasing start.
    bool HasStartFromBeforeRestart() const { return Start < Zeit::Keine && Start == Handover; }
    bool HasStart() const {
        return Start == Zeit::Notstart || (Start < Zeit::Keine && !HasStartFromBeforeRestart());
    }
    // Returns whether the runner had finished the leg before its restart.
    bool HasRunBefore(int restartZ) const {
        return HasStartFromBeforeRestart() && Start < Ziel && Ziel <= restartZ;
    }
};
using TRestartTeams = std::vector<TRestartTeam>;

// Returns whether the restart's time has passed or a runner has finished.
bool HasRestartBegun(const TRestartTeams& teams, int restartZ,
                     const QDateTime& now = QDateTime::currentDateTime());

// Returns the best total, even of a team out of competition, or a value above all times if there is
// none.
int LeaderGesamt(const TRestartTeams& teams);
// Returns the leader's total on which the printed start list is based: the total that fits most of
// the teams' starts. Returns LeaderGesamt() if no team has a start.
int LeaderGesamtFromStarts(const TRestartTeams& teams, int restartZ);

// Returns restartZ plus the team's gap to the leader, but at least restartZ. Returns Zeit::Keine if
// a parameter isn't a time.
int RestartZeit(int restartZ, int gesamt, int leader);
// Returns the team's start in the restart: a time, Zeit::Notstart for the mass restart, or
// Zeit::Keine if the team's first runner didn't start.
int ComputeRestartStart(const TRestartTeam& team, int restartZ, int maxGap, int leader);

// A team whose start would change if it were calculated again.
struct TChangedStart {
    int IdNr;
    int Start, NewStart; // Zeit::Keine in a mass restart without a time

    QString Text(const TListFormats& formats) const; // "12:03:00 -> 12:01:00"
};
std::vector<TChangedStart> FindOutdatedStarts(const TRestartTeams& teams, const TRaceKat& kat,
                                              int lNr);
