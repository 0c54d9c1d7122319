#include "startlists/rules/Neustart.h"

#include "data/race/RaceReader.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "startlists/rules/Notstart.h"
#include "tables/dataset/RecordReader.h"

#include <map>

bool PruefeNeustartFolge(const TRaceKat& kat) {
    int last = std::numeric_limits<int>::min();
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        if (!kat.IsRestartLeg(lNr)) continue;
        if (kat.RestartZ[lNr] <= last) return false;
        last = kat.RestartZ[lNr];
    }
    return true;
}

QStringList NeustartHinweise(const TRaceKat& kat, int lNr) {
    QStringList texts;
    if (!kat.HasStart()) texts += MLText("Keine Startzeit definiert");
    if (kat.Notstart[lNr] >= Zeit::Keine && kat.RestartL[lNr] < Zeit::Keine) {
        texts += MLText("Kein Notstart definiert");
    }
    // Typed beside times of day, 0:10 was meant as ten minutes.
    if (kat.RestartL[lNr] > 0 && kat.RestartL[lNr] < Zeit::Minute) {
        texts += MLText("Rueckstand unter einer Minute");
    }
    if (kat.IsNotstartFirst(lNr)) texts += MLText("Notstart frueher als Neustart");
    return texts;
}

// --- The starts of a leg ---

TStartTables::TStartTables(const TKarteiTable& source)
    : Teams(TKarteiTable(source.DatabaseName(), Teiln::Table)),
      Runners(TKarteiTable(source.DatabaseName(), TeilnSt::Table)) {}

void TStartTables::Put(const TRestartTeam& team, int lNr, int start, int berechnet) {
    if (team.Start != start && Teams.Locate(Teiln::IdNr, team.IdNr)) {
        Teams.SetValues({&Teams.FieldByName(Teiln::Start(lNr))}, {start});
    }
    const auto isThere = [&] {
        return Runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team.IdNr, lNr});
    };
    if (team.Berechnet == berechnet || !isThere()) return;
    Runners.SetValues({&Runners.FieldByName(TeilnSt::Start)}, {berechnet});
}

static std::map<int, int> ReadBerechnete(TDataSet& teilnStDB, int lNr) {
    std::map<int, int> starts; // by team
    TRecordReader runner(teilnStDB, QStringList{TeilnSt::LNr, TeilnSt::StIdNr, TeilnSt::Start});
    while (runner.Next()) {
        if (runner.Value(0) != lNr || runner.Value(2).isNull()) continue;
        if (runner.Value(2) == FormerNotstart) continue; // no calculation gave him that
        starts[runner.Value(1).toInt()] = runner.Value(2).toInt();
    }
    return starts;
}

TRestartTeams ReadRestartTeams(TKarteiTable& katDB, int lNr) {
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).Value();
    TStartTables tables(katDB);
    const std::map<int, int> berechnete = ReadBerechnete(tables.Runners, lNr);
    TOwnTable& table = tables.Teams;
    table.SetIndexName(Teiln::ByKatNr);
    table.SetRange({katNr}, {katNr});
    const TField& club = table.FieldByName(Teiln::ClubNr);
    const TField& start = table.FieldByName(Teiln::Start(lNr));
    TRestartTeams teams;
    for (table.First(); !table.Eof(); table.Next()) {
        const TRaceLegs legs = ReadLegs(table, katDB);
        // A vacant place that nobody has taken is neither out nor late.
        if (club.Value() == QVariant(VakantClubNr) && !legs.HasZiel()) continue;
        const TRaceLeg& before = legs[lNr - 1];
        const int idNr = table.FieldByName(Teiln::IdNr).AsInteger();
        const auto berechnet = berechnete.find(idNr);
        teams.push_back(
            {.IdNr = idNr,
             .Gesamt = before.Gesamt.Wert,
             .NCKen = before.Gesamt.NCKen,
             .Handover = before.Ziel,
             .Ziel = legs[lNr].Ziel,
             .Start = start.IsNull() ? Zeit::Keine : start.AsInteger(),
             .Berechnet = berechnet == berechnete.end() ? Zeit::Keine : berechnet->second});
    }
    return teams;
}

static void ShiftStarts(TStartTables& tables, const TRestartTeams& teams, int lNr, int by) {
    const auto shifted = [by](int zeit) { return zeit < Zeit::Keine ? zeit + by : zeit; };
    for (const TRestartTeam& team : teams) {
        const int start = team.HasHandover() ? team.Start : shifted(team.Start);
        tables.Put(team, lNr, start, shifted(team.Berechnet));
    }
}

// When the very restart is back that was removed, everybody has the start again that he had in it.
static void ClearHandovers(TStartTables& tables, const TRestartTeams& teams, int lNr,
                           int restartZ) {
    const auto leader = std::ranges::min_element(teams, {}, &TRestartTeam::Berechnet);
    const bool isBack = leader != teams.end() && leader->Berechnet == restartZ;
    for (const TRestartTeam& team : teams) {
        if (team.HasStart() || team.HasRunBefore(restartZ)) continue;
        const int start = isBack ? team.Berechnet : Zeit::Keine;
        tables.Put(team, lNr, start, start);
    }
}

static void RestoreHandovers(TStartTables& tables, const TRestartTeams& teams, int lNr,
                             bool hasNotstart) {
    const bool hasResults = std::ranges::any_of(
        teams, [](const TRestartTeam& team) { return team.Ziel < Zeit::Keine; });
    for (const TRestartTeam& team : teams) {
        const bool isKept = team.IsFixed() ? hasNotstart : hasResults && team.HasStart();
        if (!isKept) tables.Put(team, lNr, team.Handover, team.Berechnet);
    }
}

// --- The restarts of a class ---

void MoveNeustart(TRaceKat& kat, int lNr, int restartZ, TFollowingStarts notstart) {
    const int former = std::exchange(kat.RestartZ[lNr], restartZ), zeit = kat.Notstart[lNr];
    if (notstart == TFollowingStarts::Stay || std::max({former, restartZ, zeit}) >= Zeit::Keine) {
        return;
    }
    ShiftNotstart(kat, std::vector{lNr}, zeit + restartZ - former);
}

void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int restartL,
                   TFollowingStarts notstart) {
    TStartTables tables(katDB);
    TTableTransaction transaction(katDB, {&tables.Teams, &tables.Runners});
    const TKatStartChange change(katDB);
    const TRaceKat kat = ReadKat(katDB);
    const TRestartTeams teams = ReadRestartTeams(katDB, lNr);
    TRaceKat moved = kat;
    MoveNeustart(moved, lNr, restartZ, notstart);
    if (moved.Notstart != kat.Notstart) StoreNotstarts(katDB, moved);
    katDB.Edit();
    katDB.FieldByName(Kat::RestartZ(lNr)).SetValue(restartZ);
    katDB.FieldByName(Kat::RestartL(lNr)).SetValue(restartL);
    katDB.Post();
    if (!kat.IsRestartLeg(lNr)) {
        ClearHandovers(tables, teams, lNr, restartZ);
    } else if (restartZ < Zeit::Keine) {
        ShiftStarts(tables, teams, lNr, restartZ - kat.RestartZ[lNr]);
    } else {
        RestoreHandovers(tables, teams, lNr, kat.Notstart[lNr] < Zeit::Keine);
    }
    transaction.Commit();
    change.Tell();
}

void ShiftNeustarts(TKarteiTable& katDB, int by) {
    TStartTables tables(katDB);
    TTableTransaction transaction(katDB, {&tables.Teams, &tables.Runners});
    const TRaceKat kat = ReadKat(katDB);
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        if (!kat.IsRestartLeg(lNr)) continue;
        StoreNeustart(katDB, lNr, kat.RestartZ[lNr] + by, kat.RestartL[lNr]);
    }
    transaction.Commit();
}

void MoveNeustart(const TKarteiTable& katDB, int from, int to, TFollowingStarts notstart) {
    TOwnTable kats(katDB);
    TStartTables tables(katDB);
    TTableTransaction transaction({&kats, &tables.Teams, &tables.Runners});
    for (const TRaceKat& kat : ReadKats(kats)) {
        for (const int lNr : kat.LegsAt(kat.RestartZ, from)) {
            if (!kats.Locate(Kat::KatNr, kat.KatNr)) continue;
            StoreNeustart(kats, lNr, to, kat.RestartL[lNr], notstart);
        }
    }
    transaction.Commit();
}

// --- The calculation ---

namespace {

class TBerechnung {
public:
    TBerechnung(const TRaceKat& kat, int lNr, TRestartTeams teams,
                const TNeustartAntworten& antworten)
        : kat_(kat), lNr_(lNr), antworten_(antworten), teams_(std::move(teams)) {
        const int restartZ = kat.RestartZ[lNr];
        std::erase_if(teams_, [&](const auto& team) { return team.HasRunBefore(restartZ); });
        isUnderWay_ = IsUnderWay(teams_, restartZ);
        if (isUnderWay_) result_.Neue = NeueStarts(teams_, kat, lNr);
        const bool goesByList = isUnderWay_ && !antworten.TakeNeue.value_or(false);
        leader_ = goesByList ? ListedLeaderOf(teams_, restartZ) : LeaderOf(teams_);
    }

    TNeustartResult Run(TStartTables& tables) {
        for (const TRestartTeam& team : teams_) Calc(team);
        if (!antworten_.MayBeIncomplete && isIncomplete_) {
            result_.Kind = TNeustartResult::Incomplete;
        } else if (!antworten_.KeepFixed && !result_.Fixed.empty()) {
            result_.Kind = TNeustartResult::HasFixed;
        } else if (!antworten_.TakeNeue && !result_.Neue.empty()) {
            result_.Kind = TNeustartResult::HasNeue;
        } else {
            for (const auto& [team, start, berechnet] : changes_) {
                tables.Put(*team, lNr_, start, berechnet);
            }
        }
        return std::move(result_);
    }

private:
    bool IsDue(const TRestartTeam& team) const {
        if (!isUnderWay_ || !team.HasStart()) return true;
        return antworten_.TakeNeue.value_or(false) &&
               std::ranges::count(result_.Neue, team.IdNr, &TNeuerStart::IdNr) > 0;
    }

    void Calc(const TRestartTeam& team) {
        int start = team.Start;
        if (IsDue(team)) {
            int berechnet = start =
                CalcStart(team, kat_.RestartZ[lNr_], kat_.RestartL[lNr_], leader_);
            if (team.IsFixed() && start < Zeit::Keine) {
                result_.Fixed.push_back(team.IdNr);
                if (antworten_.KeepFixed.value_or(true)) start = Zeit::Notstart;
            } else if (team.IsFixed() && start == Zeit::Notstart) {
                berechnet = Zeit::Keine; // so that he stays fixed once his team is in
            }
            isIncomplete_ |= team.IsOut();
            changes_.push_back({&team, start, berechnet});
        }
        if (start == Zeit::Keine) return;
        // The mark stands above every time, and also above "no mass start".
        const int notstart = kat_.Notstart[lNr_];
        ++(start > notstart ? result_.ImNotstart : result_.Restarted);
        if (start > notstart && notstart == Zeit::Keine) result_.OhneStart.push_back(team.IdNr);
    }

    struct TChange {
        const TRestartTeam* Team;
        int Start, Berechnet;
    };

    const TRaceKat& kat_;
    const int lNr_;
    const TNeustartAntworten& antworten_;
    TRestartTeams teams_;
    bool isUnderWay_ = false;
    int leader_ = Zeit::Keine;
    bool isIncomplete_ = false;
    std::vector<TChange> changes_;
    TNeustartResult result_{TNeustartResult::Done};
};

} // namespace

TNeustartResult BerechneNeustart(TKarteiTable& katDB, int katNr, int lNr,
                                 const TNeustartAntworten& antworten) {
    katDB.Refresh();
    if (!katDB.Locate(Kat::KatNr, katNr)) return {TNeustartResult::NoKat};
    const TRaceKat kat = ReadKat(katDB);
    if (!kat.IsRestartLeg(lNr)) return {TNeustartResult::NoRestart};

    TStartTables tables(katDB);
    TTableTransaction transaction({&tables.Teams, &tables.Runners});
    const TKatStartChange change(katDB);
    const TNeustartResult result =
        TBerechnung(kat, lNr, ReadRestartTeams(katDB, lNr), antworten).Run(tables);
    if (result.Kind != TNeustartResult::Done) return result;
    transaction.Commit();
    change.Tell();
    return result;
}
