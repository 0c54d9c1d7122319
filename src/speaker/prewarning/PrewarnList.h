// Who has just passed one point, a radio control or the finish: a row for each punch within the
// watch time.
//
// All places are those of the present race: a punch that comes late moves the others back.
//
// At the finish a recorded time counts as a punch, for as long as it is recorded; none is stored
// for it, which others would take for a finish when the time has gone to somebody else.
#pragma once

#include "data/race/Race.h"
#include "data/rules/times/Ranking.h"
#include "speaker/race/Marker.h"

#include <optional>
#include <set>

constexpr int PlacedByOther = -1; // as a place: another runner has brought the team's

struct TPrewarnRow {
    int IdNr = -1; // tells the rows apart
    TTeamInfo Team;
    TRaceRunner Runner;
    QString KatKurz;
    int LNr = 0;
    int Start = Zeit::Keine; // of the team
    int Ziel = Zeit::Keine;  // of the punch; at the finish the recorded time, if there is one
    TErgWert Zeit;
    bool ZeitOffz = true;
    bool ImNotStart = false;
    TMarker Marker;
    bool Sent = false; // to the display board, or too late for it: he has handed over

    int Key() const { return IdNr; }
};

struct TQuickRow {
    int Nr = 0; // from the top
    TTeamInfo Team;
    QString Name, KatKurz;
    TErgWert Zeit;
    bool Sel = false; // the runner for whom the ranking was made
    bool ImNotstart = false;

    int Key() const { return Nr; }
};

struct TPrewarnRules : TMarkerRules {
    int WatchTime = 15 * Zeit::Minute;
    std::set<int> KatListe; // the classes whose punches get a row from now on
    bool NotstartAmEnde = false;

    int Since() const { return Now - WatchTime; }
};

class TPrewarnList {
public:
    TPrewarnList() = default;
    // With the punches so far, none of which is news.
    TPrewarnList(const TRace& race, int codeNr, const TPrewarnRules& rules);

    // The IdNr of the latest of the new rows.
    std::optional<int> Update(const TRace& race, const TPrewarnRules& rules);
    TPrewarnRow* FindPrewarnRow(int idNr);
    // The first places of the row's class and leg at the point, and its own runner in any case.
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
        bool BringsPlace; // of the leg's runners only one does
    };
    struct TZeitListe { // in the order of the ranking
        std::vector<TItem> Items;
        int Leader = Zeit::Keine;
    };
    using TKatLeg = std::pair<int, int>;

    void UpdateRestarts(const TRace& race);
    int KatClockTime(const TRaceKat& kat, int lNr, int zeit) const;
    int FinishOrPunchTime(const TRaceRunner& runner, const TRacePunch& punch) const;
    TRaceStanding StandingAtPoint(const TRaceTeam& team, const TRaceRunner& runner, int lNr,
                                  int ziel) const;
    std::optional<TPrewarnRow> BuildRow(const TRaceTeam& team, const TRaceRunner* runner,
                                        const TRacePunch& punch) const;
    bool IsRowUnchanged(const TPrewarnRow& row, const std::optional<TPrewarnRow>& fresh,
                        const TRacePunch& punch) const;
    TZeitListe LoadPostenZeitListe(const TRace& race, int katNr, int lNr) const;
    static void CalcRowPlatz(TPrewarnRow& row, const TZeitListe& list);

    std::map<TKatLeg, TRestart> restarts_;
    bool notstartAmEnde_ = false;
};
