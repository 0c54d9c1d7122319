// The standings of one class and leg for the speaker, without teams that did not start.
//
// The constructor sets the radio controls. Update() refreshes everything else.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"
#include "speaker/race/Marker.h"

constexpr int MaxSpeakerControls = 5;

struct TSpeakerRow {
    TTeamInfo Team;
    int IdNr = -1; // of the leg's runner
    int ChipNr = 0;
    QString Name, Name2; // runners of this leg and of the next

    TErgWert Zeit; // total time, known from the finish punch on
    bool ZeitOffz = true;
    bool ImNotstart = false;
    TErgWert Vor; // total time at the handover
    bool VorImNotStart = false;
    bool VorFehler = false; // the runner has started, but the previous leg has no time
    TErgWert Str;           // leg time

    struct TZw : TErgWert {
        TRacePunch Punch;
    };
    std::array<TZw, MaxSpeakerControls> Zw;
    TMarker Marker;
    int UnderWayRank = 0; // 1: the leading team of those still running

    int Key() const { return Team.IdNr; }
};

class TSpeakerStandings {
public:
    TSpeakerStandings() = default;
    // Reads all times so far, and marks none as new. Uses the first five `controls` with Show set.
    TSpeakerStandings(const TRace& race, int katNr, int lNr,
                      const std::vector<TRaceControl>& controls, bool notstartAmEnde);

    void Update(const TRace& race, const TMarkerRules& rules, bool withControls);
    TSpeakerRow* FindRow(int stIdNr);

    std::vector<TSpeakerRow> Rows; // by the team's IdNr
    std::vector<TRaceControl> ControlsList;
    TRaceKat Kat;
    int aktLNr = 1;
    TRestart Restart;
    int KatVorLeader = Zeit::Keine; // at the handover; 0 on the first leg
    int KataktLeader = Zeit::Keine;
    int AnzFertig = 0;

private:
    bool IsListed(const TRaceTeam& team) const;
    // The bool functions below return whether places may have changed.
    bool UpdateTeams(const TRace& race);
    bool UpdateRunnerAndFinish(TSpeakerRow& row, const TRaceTeam& team, const TRaceRunner& runner,
                               int now);
    bool UpdateHandover(TSpeakerRow& row, const TRaceTeam& team, int now);
    void UpdateSplitTimes(TSpeakerRow& row, const TRaceTeam& team, int now);
    const TRacePunch* FindPunch(const TSpeakerRow& row, const TRaceTeam& team, int codeNr) const;
    void RankRows(int maxHighlight);
    void RankRadioControl(int control, int maxHighlight);
    void RankRowsByProgress();

    bool notstartAmEnde_ = true;
};

// Intervals of updating finish times (Ziel) and radio controls (Zwi). Zwi is a multiple of Ziel.
struct TSpeakerIntervals {
    int Ziel = 3 * Zeit::Sekunde;
    int Zwi = 9 * Zeit::Sekunde;

    static TSpeakerIntervals MakeValid(int ziel, int zwi);
};
