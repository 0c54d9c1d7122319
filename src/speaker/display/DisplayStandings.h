// The standings that the display board shows: the teams of one class and leg at the start, the
// finish or a radio control. Teams that are out of competition or did not start are left out.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"

// The points of the race whose standings can be chosen. Radio controls are numbered from
// FirstControlPoint on.
constexpr int FinishPoint = 0, StartPoint = 1, FirstControlPoint = 2;

struct TDisplayRow {
    TTeamInfo Team;
    TRaceRunner Runner;
    TErgWert Zeit;           // at the point
    bool ImNotstart = false; // mass restart on this leg or an earlier one; false without a time
    int StrStart = Zeit::Keine;
    int Ziel = Zeit::Keine;
    TErgWert Str; // leg time

    int Key() const { return Team.IdNr; }
};

class TDisplayStandings {
public:
    TDisplayStandings() = default;
    // If `point` doesn't exist, the finish is shown.
    TDisplayStandings(const TRace& race, int katNr, int lNr, int point,
                      const std::vector<TRaceControl>& controls, bool notstartAmEnde);

    bool Update(const TRace& race); // returns whether the displayed list has changed
    const TDisplayRow* Leader() const;

    std::vector<TDisplayRow> Rows; // by their place at the point
    TRaceKat Kat;
    int aktLNr = 1;
    int Point = FinishPoint;
    TRestart Restart;
    int KatAktLeader = Zeit::Keine;
    int KatLegStartZ = Zeit::Keine; // when the first runner of the leg started
    int AnzFertig = 0;              // teams with a time at the point

private:
    bool IsListed(const TRaceTeam& team) const;
    bool AddAndRemoveTeams(const TRace& race); // returns whether a team was added or removed
    TRaceStanding StandingAtPoint(const TRaceTeam& team) const;
    void CalcKatPlaetze();

    int codeNr_ = ZielCodeNr;
    bool notstartAmEnde_ = true;
};
