#include "entries/rules/KatLaeufer.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RaceReader.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/DBKeys.h"
#include "startlists/rules/Neustart.h"
#include "tables/dataset/RecordReader.h"

#include <set>

TVerluste KatLaeuferVerluste(const TUrWKDaten& wk, const TDataSet& katDB,
                             const std::function<bool(int)>& teams) {
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    std::set<int> xtraLegs;
    for (int leg = 1; leg <= anzL; ++leg) {
        if (katDB.FieldByName(Kat::Xtra(leg)).AsBoolean()) xtraLegs.insert(leg);
    }
    return LaeuferVerluste(wk, [&](int team, int lNr) {
        const auto [leg, xtraNr] = SplitLNr(lNr);
        const bool stays = leg <= anzL && (xtraNr == 0 || xtraLegs.contains(leg));
        return !stays && teams(team);
    });
}

std::optional<TRaceKat> FindKat(const QVariant& katNr, const TKarteiTable& katDB) {
    TOwnTable kats(katDB);
    return kats.Locate(Kat::KatNr, katNr) ? std::optional(ReadKat(kats)) : std::nullopt;
}

static QString ZeitText(int zeit) {
    const int nullzeit = AktWK() ? AktWK()->NullZeit : 0;
    return zeit < Zeit::Keine ? TWKZeit().Init(zeit, SSMMSS, nullzeit, true).RptText() : "---";
}

QString KatStartText(const QVariant& katNr, const TKarteiTable& katDB) {
    const std::optional<TRaceKat> kat = FindKat(katNr, katDB);
    if (!kat) return "???";
    return kat->KatKurz + ' ' +
           (kat->HasStart() ? ZeitText(kat->StartZ1) : MLText("Ohne Startzeit"));
}

// "Strecke 3: Notstart 11:34:00 -> 12:35:00"
static QStringList StreckenStarts(const TRaceKat& former, const TRaceKat& kat) {
    QStringList texts;
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        for (const auto& [zeiten, name] :
             {std::pair(&TRaceKat::Notstart, "Notstart"), {&TRaceKat::RestartZ, "Neustart"}}) {
            const int before = (former.*zeiten)[lNr], now = (kat.*zeiten)[lNr];
            if (before == now) continue;
            texts += QString("%1 %2: %3 %4 -> %5")
                         .arg(MLText("Strecke"))
                         .arg(lNr)
                         .arg(MLText(name), ZeitText(before), ZeitText(now));
        }
    }
    return texts;
}

QString ErgebnisseText(int staffeln, const QVariant& katNrVon, const QVariant& katNrNach,
                       const TKarteiTable& katDB) {
    if (staffeln == 0) return {};
    const QString text =
        staffeln == 1 ? MLText("1 Staffel hat bereits Zielzeiten, und ihre Ergebnisse koennen sich "
                               "aendern.")
                      : MLText("%1 Staffeln haben bereits Zielzeiten, und ihre Ergebnisse koennen "
                               "sich aendern.")
                            .arg(staffeln);
    QStringList lines{text, MLText("Start:") + ' ' + KatStartText(katNrVon, katDB) + " -> " +
                                KatStartText(katNrNach, katDB)};
    const auto former = FindKat(katNrVon, katDB), kat = FindKat(katNrNach, katDB);
    if (former && kat) lines += StreckenStarts(*former, *kat);
    return lines.join('\n');
}

bool HasAndereBahn(const TWettkampfStand& stand, const TRaceTeam& team, int katNr) {
    const TRaceKat* const kat = stand.Race.Kat(katNr); // null when it is a new one
    return team.Kat && std::ranges::any_of(team.Runners, [&](const TRaceRunner& runner) {
               const int leg = runner.Leg();
               const auto* const bahn = stand.BahnOf(*team.Kat, leg);
               if (!bahn || (!bahn->HasSingleKombi() && !bahn->HasKombi(runner))) return false;
               return !kat || (leg <= kat->AnzL && stand.BahnOf(*kat, leg) != bahn);
           });
}

QString KartenText(const TQVWKDaten& wk, int katNrVon, int katNrNach,
                   const std::function<bool(int)>& teams) {
    const TWettkampfStand stand = ReadWettkampfStand(wk, katNrVon);
    const auto count = std::ranges::count_if(stand.Race.Teams, [&](const auto& entry) {
        return teams(entry.first) && HasAndereBahn(stand, entry.second, katNrNach);
    });
    if (count == 0) return {};
    return count == 1 ? MLText("1 Staffel laeuft dort eine andere Bahn, und ihre gedruckten Karten "
                               "gelten nicht.")
                      : MLText("%1 Staffeln laufen dort eine andere Bahn, und ihre gedruckten "
                               "Karten gelten nicht.")
                            .arg(count);
}

void TStartWechsel::TakeOver(int formerKatNr) {
    TOwnTable &teams = staffeln_.Teiln, &runners = staffeln_.TeilnSt;
    const std::optional<TRaceKat> former = FindKat(formerKatNr, kats_);
    const TRaceKat kat = ReadKatOfTeam(teams, kats_);
    const TRaceLegs legs = ReadLegs(teams, kats_);
    for (int lNr = 2; former && lNr <= kat.AnzL; ++lNr) {
        TField& start = teams.FieldByName(Teiln::Start(lNr));
        const bool hasRunner =
            runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                           QVariantList{teams.FieldByName(Teiln::IdNr).Value(), lNr});
        // See Neustart.h. It stays where nothing restarts: the team may come back.
        TField& berechnet = runners.FieldByName(TeilnSt::Start);
        const bool wasFixed = hasRunner && berechnet.Value() == FormerNotstart;
        if (wasFixed && kat.Notstart[lNr] < Zeit::Keine) {
            teams.SetValues({&start}, {Zeit::Notstart});
            runners.SetValues({&berechnet}, {Zeit::Keine});
            continue;
        }
        const bool wasCalculated =
            hasRunner && !wasFixed && !berechnet.IsNull() && berechnet.Value() != Zeit::Keine;
        const bool isFixed = start.Value() == Zeit::Notstart &&
                             !(wasCalculated && berechnet.Value() == Zeit::Notstart);
        const bool isRestart = kat.IsRestartLeg(lNr), wasRestart = former->IsRestartLeg(lNr);
        if (isFixed ? kat.Notstart[lNr] < Zeit::Keine : !isRestart && !wasRestart) continue;

        if (isRestart && legs[lNr].Ziel >= Zeit::Keine) {
            const int neustart = hasRunner ? NeustartOf(kat, lNr) : Zeit::Keine;
            teams.SetValues({&start}, {neustart});
            const bool isFormer = (isFixed || wasFixed) && neustart != Zeit::Notstart;
            if (hasRunner) runners.SetValues({&berechnet}, {isFormer ? FormerNotstart : neustart});
        } else if (!isRestart || !wasRestart || isFixed) {
            const QVariant handover = legs[lNr - 1].Ziel;
            teams.SetValues({&start}, {isRestart && wasCalculated ? berechnet.Value() : handover});
            if (isFixed && hasRunner) runners.SetValues({&berechnet}, {FormerNotstart});
        }
    }
}

// Zeit::Keine until the others have theirs, and for a vacant place.
int TStartWechsel::NeustartOf(const TRaceKat& kat, int lNr) {
    TOwnTable& teams = staffeln_.Teiln;
    const int restartZ = kat.RestartZ[lNr];
    const auto [leader, isNew] = leaders_.try_emplace({kat.KatNr, lNr}, Zeit::Keine);
    if (isNew) {
        TRestartTeams others = ReadRestartTeams(kats_, lNr);
        const int own = teams.FieldByName(Teiln::IdNr).AsInteger();
        std::erase_if(others, [&](const TRestartTeam& team) { return team.IdNr == own; });
        const bool isCalculated = std::ranges::any_of(
            others, [](const TRestartTeam& team) { return team.Berechnet != Zeit::Keine; });
        if (isCalculated) leader->second = ListedLeaderOf(others, restartZ);
    }
    const TRaceLegs legs = ReadLegs(teams, kats_);
    const bool isVakant = teams.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    if (leader->second == Zeit::Keine || (isVakant && !legs.HasZiel())) return Zeit::Keine;
    const TRaceZeit gesamt = legs[lNr - 1].Gesamt;
    return CalcStart({.Gesamt = gesamt.Wert, .NCKen = gesamt.NCKen}, restartZ, kat.RestartL[lNr],
                     leader->second);
}

void CheckKatWechsel(const TKatStartChange& cards, const TKarteiTable& katDB,
                     const std::set<int>& teams) {
    cards.Tell();
    if (teams.empty()) return;
    AfterCommit(*katDB.Database(), [verz = katDB.DatabaseName(), teams] {
        const TOutcome outcome = RunUnattended(LockWait, [&] {
            TOwnTable kats(TKarteiTable(verz, Kat::Table));
            if (std::ranges::none_of(ReadKats(kats), &TRaceKat::HatRestart)) return;
            TStaffelTables staffeln(verz);
            TStartWechsel starts(staffeln, kats);
            TTableTransaction transaction({&staffeln.Teiln, &staffeln.TeilnSt});
            for (const int team : teams) {
                if (!staffeln.Teiln.Locate(Teiln::IdNr, team)) continue;
                starts.TakeOver(staffeln.Teiln.FieldByName(Teiln::KatNr).AsInteger());
            }
            transaction.Commit();
        });
        if (!outcome) qWarning().noquote() << "Class changed:" << outcome.Error;
    });
}

QHash<int, TPlaetze> PlaetzeOf(const TKarteiTable& teilnDB) {
    TOwnTable teams(teilnDB);
    QHash<int, TPlaetze> kats;
    for (TRecordReader team(teams, QStringList{Teiln::KatNr, Teiln::ClubNr}); team.Next();) {
        TPlaetze& its = kats[team.Value(0).toInt()];
        ++its.Alle;
        its.Vakant += team.Value(1) == VakantClubNr;
    }
    return kats;
}

void FolgeVakant(const TKarteiTable& katDB, const TKarteiTable& teilnDB,
                 const QHash<int, TPlaetze>& before) {
    TOwnTable kats(katDB);
    TryChanges(kats, [&] {
        const QHash<int, TPlaetze> now = PlaetzeOf(teilnDB);
        for (kats.First(); !kats.Eof(); kats.Next()) {
            const int katNr = kats.FieldByName(Kat::KatNr).AsInteger();
            const TPlaetze had = before.value(katNr), has = now.value(katNr);
            TField& plan = kats.FieldByName(Kat::Vakant);
            const bool follows = plan.AsInteger() == had.Vakant || (had.Alle > 0 && has.Alle == 0);
            if (plan.IsNull() || !follows || plan.AsInteger() == has.Vakant) continue;
            kats.SetValues({&plan}, {has.Vakant});
        }
    });
}

std::set<int> IdNrsOf(const TKarteiTable& teilnDB, int katNr) {
    TOwnTable teams(teilnDB);
    std::set<int> idNrs;
    for (TRecordReader team(teams, QStringList{Teiln::IdNr, Teiln::KatNr}); team.Next();) {
        if (team.Value(1) == katNr) idNrs.insert(team.Value(0).toInt());
    }
    return idNrs;
}

std::function<bool(int)> StaffelnOf(const TKarteiTable& teilnDB, int katNr) {
    return [idNrs = IdNrsOf(teilnDB, katNr)](int team) { return idNrs.contains(team); };
}
