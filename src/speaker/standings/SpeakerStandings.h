// What the speaker sees of one class and leg: a row for each team that has started.
//
// The controls are those of the moment it was made; Update brings teams, names, the restart, times,
// places and markers up to date.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"
#include "speaker/race/Marker.h"

constexpr int MaxSpeakerControls = 5;

struct TSpeakerRow {
    TTeamInfo Team;
    int IdNr = -1; // of the leg's runner
    int ChipNr = 0;
    QString Name, Name2; // his and the next one's

    TErgWert Zeit; // the total, also while only the finish punch tells it
    bool ZeitOffz = true;
    bool ImNotstart = false;
    TErgWert Vor; // the total at the changeover
    bool VorImNotStart = false;
    bool VorFehler = false; // he is under way, but the leg before has no time
    TErgWert Str;           // of the leg alone

    struct TZw : TErgWert {
        TRacePunch Punch; // the one that is shown
    };
    std::array<TZw, MaxSpeakerControls> Zw;
    TMarker Marker;
    int UnderWayRank = 0; // among those who are under way: 1 is ahead

    int Key() const { return Team.IdNr; }
};

class TSpeakerStandings {
public:
    TSpeakerStandings() = default;
    // With all times so far, none of which is news. Of the controls it takes the first five shown.
    TSpeakerStandings(const TRace& race, int katNr, int lNr,
                      const std::vector<TRaceControl>& controls, bool notstartAmEnde);

    void Update(const TRace& race, const TMarkerRules& rules, bool withControls);
    TSpeakerRow* FindRow(int stIdNr);

    std::vector<TSpeakerRow> Rows; // in the order of entry
    std::vector<TRaceControl> ControlsList;
    TRaceKat Kat;
    int aktLNr = 1;
    TRestart Restart;
    int KatVorLeader = Zeit::Keine; // 0 on the first leg
    int KataktLeader = Zeit::Keine;
    int AnzFertig = 0;

private:
    bool IsListed(const TRaceTeam& team) const;
    // The first three tell whether the places may be others now.
    bool UpdateTeams(const TRace& race);
    bool UpdateFinish(TSpeakerRow& row, const TRaceTeam& team, const TRaceRunner& runner, int now);
    bool UpdateHandover(TSpeakerRow& row, const TRaceTeam& team, int now);
    void UpdateControls(TSpeakerRow& row, const TRaceTeam& team, int now);
    const TRacePunch* FindPunch(const TSpeakerRow& row, const TRaceTeam& team, int codeNr) const;
    void RankRows(int maxHighlight);
    void RankRadioControl(int control, int maxHighlight);
    void RankTeamsUnderWay();

    bool notstartAmEnde_ = true;
};

// The intervals of ticks and of radio controls; the second is a multiple of the first.
struct TSpeakerIntervals {
    int Ziel = 3 * Zeit::Sekunde;
    int Zwi = 9 * Zeit::Sekunde;

    static TSpeakerIntervals NearestValid(int ziel, int zwi);
};
