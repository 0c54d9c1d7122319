// What the display board shows: the teams of one class and leg at one point. Those out of
// competition, and those who did not start, are left out.
//
// Update brings teams, names, the restart and the times up to date.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"

// The points that can be chosen; the radio controls count on from the first.
constexpr int FinishPoint = 0, StartPoint = 1, FirstControlPoint = 2;

struct TDisplayRow {
    TTeamInfo Team;
    TRaceRunner Runner;
    TErgWert Zeit;           // at the point
    bool ImNotstart = false; // on the leg or one before, once it has a time here
    int StrStart = Zeit::Keine;
    int Ziel = Zeit::Keine;
    TErgWert Str; // of the leg alone

    int Key() const { return Team.IdNr; }
};

class TDisplayStandings {
public:
    TDisplayStandings() = default;
    // A point that isn't among the controls is the finish.
    TDisplayStandings(const TRace& race, int katNr, int lNr, int point,
                      const std::vector<TRaceControl>& controls, bool notstartAmEnde);

    bool Update(const TRace& race); // true when a list of them would be another one
    const TDisplayRow* Leader() const;

    std::vector<TDisplayRow> Rows; // by their place at the point
    TRaceKat Kat;
    int aktLNr = 1;
    int Point = FinishPoint;
    TRestart Restart;
    int KatAktLeader = Zeit::Keine;
    int KatLegStartZ = Zeit::Keine; // when the first runner of the leg started
    int AnzFertig = 0;              // who have a time at the point

private:
    bool IsListed(const TRaceTeam& team) const;
    bool UpdateTeams(const TRace& race); // true when it has other teams now
    TRaceStanding StandingAtPoint(const TRaceTeam& team) const;
    void CalcKatPlaetze();

    int codeNr_ = ZielCodeNr;
    bool notstartAmEnde_ = true;
};
