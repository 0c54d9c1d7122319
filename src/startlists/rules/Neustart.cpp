#include "startlists/rules/Neustart.h"

#include "data/race/RaceReader.h"
#include "data/rules/LegResult.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/Wertung.h"
#include "framework/basics/ZNML.h"

// --- The restarts of a class ---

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

void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int restartL) {
    const TKatStartChange change(katDB);
    TTableTransaction transaction(katDB);
    katDB.Edit();
    katDB.FieldByName(Kat::RestartZ(lNr)).SetValue(restartZ);
    katDB.FieldByName(Kat::RestartL(lNr)).SetValue(restartL);
    katDB.Post();
    transaction.Commit();
    change.Tell();
}

static void RestoreHandovers(TOwnTable& teams, const TRaceKat& kat, int lNr) {
    teams.SetIndexName(Teiln::ByKatNr);
    teams.SetRange({kat.KatNr}, {kat.KatNr});
    TField& start = teams.FieldByName(Teiln::Start(lNr));
    const TField& handover = teams.FieldByName(Teiln::Ziel(lNr - 1));
    const TField& ziel = teams.FieldByName(Teiln::Ziel(lNr));
    const auto isTime = [](const TField& field) {
        return !field.IsNull() && field.AsInteger() < Zeit::Keine;
    };
    // The calculation also fixes teams into the mass start, just as people do.
    bool hasResults = false, wasCalculated = false;
    for (teams.First(); !teams.Eof(); teams.Next()) {
        hasResults |= isTime(ziel);
        wasCalculated |= isTime(start) && start.Value() != handover.Value();
    }
    for (teams.First(); !teams.Eof(); teams.Next()) {
        const bool isFixed = start.AsInteger() == Zeit::Notstart;
        const bool isKept = isFixed
                                ? kat.Notstart[lNr] < Zeit::Keine && (hasResults || !wasCalculated)
                                : hasResults && isTime(start);
        const QVariant restored = handover.IsNull() ? QVariant(Zeit::Keine) : handover.Value();
        if (isKept || (!isFixed && handover.IsNull()) || start.Value() == restored) continue;
        teams.SetValues({&start}, {restored});
    }
}

void RemoveNeustart(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr, int lNr) {
    TOwnTable kats(katDB), teams(teilnDB);
    TTableTransaction transaction({&kats, &teams});
    if (!kats.Locate(Kat::KatNr, katNr)) return;
    StoreNeustart(kats, lNr, Zeit::Keine, Zeit::Keine);
    RestoreHandovers(teams, ReadKat(kats), lNr);
    transaction.Commit();
}

void MoveNeustart(const TKarteiTable& katDB, int from, int to) {
    TOwnTable table(katDB);
    TTableTransaction transaction(table);
    for (const TRaceKat& kat : ReadKats(table)) {
        for (const int lNr : kat.LegsAt(kat.RestartZ, from)) {
            if (table.Locate(Kat::KatNr, kat.KatNr)) {
                StoreNeustart(table, lNr, to, kat.RestartL[lNr]);
            }
        }
    }
    transaction.Commit();
}

// --- The starts of its teams ---

static constexpr int HinterAllen = 360000101; // ranks a team without a total behind all others

std::vector<TRestartTeam> ReadRestartTeams(const TKarteiTable& teilnDB, TDataSet& katDB, int lNr) {
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).Value();
    TOwnTable table(teilnDB);
    table.SetIndexName(Teiln::ByKatNr);
    table.SetRange({katNr}, {katNr});
    const TField& club = table.FieldByName(Teiln::ClubNr);
    std::vector<TRestartTeam> teams;
    for (table.First(); !table.Eof(); table.Next()) {
        const TRaceLegs legs = ReadLegs(table, katDB);
        // A vacant place that nobody has taken is neither out nor late.
        if (club.Value() == QVariant(VakantClubNr) && !legs.HasZiel()) continue;
        const TRaceZeit& before = legs[lNr - 1].Gesamt;
        teams.push_back({.IdNr = table.FieldByName(Teiln::IdNr).AsInteger(),
                         .Gesamt = before.Wert,
                         .NCKen = before.NCKen,
                         .IsDone = legs[lNr].Gesamt.Wert < Zeit::Keine});
    }
    return teams;
}

static int RankOf(const TRestartTeam& team) {
    return team.Gesamt < Zeit::Keine ? team.Gesamt : HinterAllen;
}

int LeaderOf(const std::vector<TRestartTeam>& teams) {
    return teams.empty() ? HinterAllen : RankOf(*std::ranges::min_element(teams, {}, RankOf));
}

int RestartZeit(int restartZ, int gesamt, int leader) {
    return AddWKZeit(restartZ, SubWKZeit(gesamt, leader));
}

void CalcRestart(std::vector<TRestartTeam>& teams, int restartZ, int restartL) {
    const int leader = LeaderOf(teams);
    for (TRestartTeam& team : teams) {
        if (team.NCKen == Wertung::NichtAngetreten) {
            team.Start = Zeit::Keine;
        } else if (team.Gesamt >= Zeit::Keine || team.Gesamt - leader > restartL) {
            team.Start = Zeit::Notstart;
        } else {
            team.Start = RestartZeit(restartZ, team.Gesamt, leader);
        }
    }
}

TNeustartResult BerechneNeustart(const TKarteiTable& teilnDB, TKarteiTable& katDB, int katNr,
                                 int lNr, bool mayBeIncomplete, TFixedTeams fixed) {
    katDB.Refresh();
    if (!katDB.Locate(Kat::KatNr, katNr)) return {TNeustartResult::NoKat};
    const TRaceKat kat = ReadKat(katDB);
    if (!kat.IsRestartLeg(lNr)) return {TNeustartResult::NoRestart};

    TOwnTable table(teilnDB);
    TTableTransaction transaction(table);
    const TKatStartChange change(katDB);
    std::vector<TRestartTeam> teams = ReadRestartTeams(table, katDB, lNr);
    if (std::ranges::any_of(teams, &TRestartTeam::IsDone)) return {TNeustartResult::HasResults};
    if (!mayBeIncomplete && std::ranges::any_of(teams, &TRestartTeam::IsOut)) {
        return {TNeustartResult::Incomplete};
    }
    CalcRestart(teams, kat.RestartZ[lNr], kat.RestartL[lNr]);
    TNeustartResult result{TNeustartResult::Done};
    TField& start = table.FieldByName(Teiln::Start(lNr));
    for (TRestartTeam& team : teams) {
        if (team.Start >= Zeit::Keine || !table.Locate(Teiln::IdNr, team.IdNr)) continue;
        if (start.AsInteger() != Zeit::Notstart) continue;
        result.Fixed.push_back(team.IdNr);
        if (fixed == TFixedTeams::Stay) team.Start = Zeit::Notstart;
    }
    if (fixed == TFixedTeams::Ask && !result.Fixed.empty()) {
        result.Kind = TNeustartResult::HasFixed;
        return result;
    }
    for (const TRestartTeam& team : teams) {
        if (!table.Locate(Teiln::IdNr, team.IdNr)) continue;
        if (start.Value() != QVariant(team.Start)) table.SetValues({&start}, {team.Start});
        result.Restarted += team.Start < Zeit::Keine;
        if (team.Start != Zeit::Notstart) continue;
        ++result.ImNotstart;
        if (kat.Notstart[lNr] >= Zeit::Keine) result.OhneStart.push_back(team.IdNr);
    }
    transaction.Commit();
    change.Tell();
    return result;
}
