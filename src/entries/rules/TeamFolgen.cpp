#include "entries/rules/TeamFolgen.h"

#include "data/race/RaceReader.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "entries/rules/KatLaeufer.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/DBKeys.h"
#include "startlists/rules/Neustart.h"
#include "tables/dataset/RecordReader.h"

// --- Starts ---

namespace {

class TStartWechsel {
public:
    explicit TStartWechsel(const TKarteiTable& katDB)
        : teams_(TKarteiTable(katDB.DatabaseName(), Teiln::Table)),
          runners_(TKarteiTable(katDB.DatabaseName(), TeilnSt::Table)),
          kats_(katDB) {}

    void Follow(const std::map<int, int>& formerKats); // by team

private:
    void TakeOver(int formerKatNr); // nothing when one of its classes is gone
    int NeustartOf(const TRaceKat& kat, int lNr);

    TOwnTable teams_, runners_, kats_;
    std::map<std::pair<int, int>, int> leaders_; // their totals, by class and leg
};

void TStartWechsel::Follow(const std::map<int, int>& formerKats) {
    TTableTransaction transaction({&teams_, &runners_});
    for (const auto& [team, katNr] : formerKats) {
        if (teams_.Locate(Teiln::IdNr, team)) TakeOver(katNr);
    }
    transaction.Commit();
}

void TStartWechsel::TakeOver(int formerKatNr) {
    const std::optional<TRaceKat> former = FindKat(formerKatNr, kats_);
    const TRaceKat kat = ReadKatOfTeam(teams_, kats_);
    const TRaceLegs legs = ReadLegs(teams_, kats_);
    for (int lNr = 2; former && lNr <= kat.AnzL; ++lNr) {
        TField& start = teams_.FieldByName(Teiln::Start(lNr));
        const bool hasRunner =
            runners_.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                            QVariantList{teams_.FieldByName(Teiln::IdNr).Value(), lNr});
        // See Neustart.h. It stays where nothing restarts: the team may come back.
        TField& berechnet = runners_.FieldByName(TeilnSt::Start);
        const bool wasFixed = hasRunner && berechnet.Value() == FormerNotstart;
        if (wasFixed && kat.Notstart[lNr] < Zeit::Keine) {
            teams_.SetValues({&start}, {Zeit::Notstart});
            runners_.SetValues({&berechnet}, {Zeit::Keine});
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
            teams_.SetValues({&start}, {neustart});
            const bool isFormer = (isFixed || wasFixed) && neustart != Zeit::Notstart;
            if (hasRunner) runners_.SetValues({&berechnet}, {isFormer ? FormerNotstart : neustart});
        } else if (!isRestart || !wasRestart || isFixed) {
            const QVariant handover = legs[lNr - 1].Ziel;
            teams_.SetValues({&start}, {isRestart && wasCalculated ? berechnet.Value() : handover});
            if (isFixed && hasRunner) runners_.SetValues({&berechnet}, {FormerNotstart});
        }
    }
}

// Zeit::Keine until the others have theirs, and for a vacant place.
int TStartWechsel::NeustartOf(const TRaceKat& kat, int lNr) {
    const int restartZ = kat.RestartZ[lNr];
    const auto [leader, isNew] = leaders_.try_emplace({kat.KatNr, lNr}, Zeit::Keine);
    if (isNew) {
        TRestartTeams others = ReadRestartTeams(kats_, lNr);
        const int own = teams_.FieldByName(Teiln::IdNr).AsInteger();
        std::erase_if(others, [&](const TRestartTeam& team) { return team.IdNr == own; });
        const bool isCalculated = std::ranges::any_of(
            others, [](const TRestartTeam& team) { return team.Berechnet != Zeit::Keine; });
        if (isCalculated) leader->second = ListedLeaderOf(others, restartZ);
    }
    const TRaceLegs legs = ReadLegs(teams_, kats_);
    const bool isVakant = teams_.FieldByName(Teiln::ClubNr).Value() == VakantClubNr;
    if (leader->second == Zeit::Keine || (isVakant && !legs.HasZiel())) return Zeit::Keine;
    const TRaceZeit gesamt = legs[lNr - 1].Gesamt;
    return CalcStart({.Gesamt = gesamt.Wert, .NCKen = gesamt.NCKen}, restartZ, kat.RestartL[lNr],
                     leader->second);
}

// --- Planned vacant places ---

struct TAnzahl { // of a class's teams
    int Alle = 0, Vakant = 0;
};
using TAnzahlen = std::map<int, TAnzahl>; // by class

TAnzahlen Count(const auto& plaetze) {
    TAnzahlen kats;
    for (const auto& [team, platz] : plaetze) {
        ++kats[platz.KatNr].Alle;
        kats[platz.KatNr].Vakant += platz.IsVakant;
    }
    return kats;
}

void FolgePlan(TOwnTable& kats, TAnzahlen before, TAnzahlen now) {
    TryChanges(kats, [&] {
        for (kats.First(); !kats.Eof(); kats.Next()) {
            const int katNr = kats.FieldByName(Kat::KatNr).AsInteger();
            const TAnzahl had = before[katNr], has = now[katNr];
            TField& plan = kats.FieldByName(Kat::Vakant);
            const bool follows = plan.AsInteger() == had.Vakant || (had.Alle > 0 && has.Alle == 0);
            if (plan.IsNull() || !follows || plan.AsInteger() == has.Vakant) continue;
            kats.SetValues({&plan}, {has.Vakant});
        }
    });
}

} // namespace

// --- All of it ---

TTeamFolgen::TPlaetze TTeamFolgen::Read(const TKarteiTable& teilnDB) {
    TOwnTable teams(teilnDB);
    TPlaetze plaetze;
    TRecordReader team(teams, QStringList{Teiln::IdNr, Teiln::KatNr, Teiln::ClubNr});
    while (team.Next()) {
        plaetze[team.Value(0).toInt()] = {team.Value(1).toInt(), team.Value(2) == VakantClubNr};
    }
    return plaetze;
}

TTeamFolgen::TTeamFolgen(const TKarteiTable& teilnDB, const std::set<int>& teams)
    : before_(Read(teilnDB)) {
    if (!teams.empty()) cards_.emplace(teilnDB, teams);
}

void TTeamFolgen::ForgetVakant() {
    for (auto& [team, platz] : before_) platz.IsVakant = false;
}

void TTeamFolgen::Follow(const TKarteiTable& teilnDB, const TKarteiTable& katDB) const {
    const TPlaetze now = Read(teilnDB);
    std::map<int, int> formerKats, newKats; // of teams that have another one
    for (const auto& [team, platz] : now) {
        const auto former = before_.find(team);
        if (former == before_.end() || former->second.KatNr == platz.KatNr) continue;
        formerKats[team] = former->second.KatNr;
        newKats[team] = platz.KatNr;
    }
    if (!formerKats.empty()) TStartWechsel(katDB).Follow(formerKats);
    if (cards_) cards_->Tell();
    const auto follow = [verz = katDB.DatabaseName(), newKats, before = Count(before_),
                         after = Count(now)] {
        const TOutcome outcome = RunUnattended(LockWait, [&] {
            TOwnTable kats(TKarteiTable(verz, Kat::Table));
            FolgePlan(kats, before, after);
            if (!newKats.empty() && std::ranges::any_of(ReadKats(kats), &TRaceKat::HatRestart)) {
                TStartWechsel(kats).Follow(newKats);
            }
        });
        if (!outcome) qWarning().noquote() << "Teams changed:" << outcome.Error;
    };
    AfterCommit(*katDB.Database(), follow);
}
