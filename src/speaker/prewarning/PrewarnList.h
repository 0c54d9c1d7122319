// The runners who have just passed a radio control or the finish: a row for each punch within the
// watch time.
//
// A punch that arrives late worsens the places of slower runners. At the finish, a recorded time
// counts as a punch. It isn't stored as a punch, since it may still be assigned to another runner.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"
#include "speaker/race/Marker.h"

#include <optional>
#include <set>

constexpr int PlacedByOther = -1; // instead of a place: another runner has got the team's place

struct TPrewarnRow {
    int IdNr = -1; // unique key of the row
    TTeamInfo Team;
    TRaceRunner Runner;
    QString KatKurz;
    int LNr = 0;
    int Start = Zeit::Keine; // of the team
    int Ziel = Zeit::Keine;  // of the punch; at the finish the recorded time if there is one
    TErgWert Zeit;
    bool ZeitOffz = true;
    bool ImNotStart = false;
    TMarker Marker;
    bool Sent = false; // already on the display board, or too late for it

    int Key() const { return IdNr; }
};

struct TQuickRow {
    int Nr = 0; // position from the top
    TTeamInfo Team;
    QString Name, KatKurz;
    TErgWert Zeit;
    bool Sel = false; // the runner for whom the ranking was made
    bool ImNotstart = false;

    int Key() const { return Nr; }
};

struct TPrewarnRules : TMarkerRules {
    int WatchTime = 15 * Zeit::Minute;
    std::set<int> KatListe; // classes whose new punches get a row
    bool NotstartAmEnde = false;

    int Since() const { return Now - WatchTime; }
};

class TPrewarnList {
public:
    TPrewarnList() = default;
    // Highlights none of the punches made so far as new.
    TPrewarnList(const TRace& race, int codeNr, const TPrewarnRules& rules);

    // Returns the IdNr of the latest new row, if there is one.
    std::optional<int> Update(const TRace& race, const TPrewarnRules& rules);
    TPrewarnRow* FindPrewarnRow(int idNr);
    // Returns the ranking of the row's class and leg at the list's control: the first `places`
    // places, and the row's runner in any case.
    std::vector<TQuickRow> BuildQuickResult(const TRace& race, const TPrewarnRow& row,
                                            int places) const;

    bool IsFinish() const { return aktCodeNr == ZielCodeNr; }

    int aktCodeNr = ZielCodeNr;
    QList<TPrewarnRow> Rows;

private:
    struct TItem {
        const TRaceTeam* Team;
        const TRaceRunner* Runner;
        TErgWert Zeit;
        TRankingRule Rang;
        bool BringsPlace; // true for only one runner of the team
    };
    struct TZeitListe { // in the order of the ranking
        std::vector<TItem> Items;
        int Leader = Zeit::Keine;
    };
    using TKatLeg = std::pair<int, int>;

    void ComputeLastRestarts(const TRace& race);
    int KatElapsedZeit(const TRaceKat& kat, int lNr, int zeit) const;
    int FinishOrPunchTime(const TRaceRunner& runner, const TRacePunch& punch) const;
    TRaceStanding StandingAtPoint(const TRaceTeam& team, const TRaceRunner& runner, int lNr,
                                  int zeit) const;
    std::optional<TPrewarnRow> BuildRow(const TRaceTeam& team, const TRaceRunner* runner,
                                        const TRacePunch& punch) const;
    bool IsRowUnchanged(const TPrewarnRow& row, const std::optional<TPrewarnRow>& fresh,
                        const TRacePunch& punch) const;
    TZeitListe LoadPostenZeitListe(const TRace& race, int katNr, int lNr) const;
    static void CalcRowPlatz(TPrewarnRow& row, const TZeitListe& list);

    std::map<TKatLeg, TRestart> restarts_;
    bool notstartAmEnde_ = false;
};
