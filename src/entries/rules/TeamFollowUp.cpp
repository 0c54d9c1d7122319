#include "entries/rules/TeamFollowUp.h"

#include "data/race/RaceKat.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/StaffelKombis.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/forms/Unattended.h"
#include "tables/dataset/RecordReader.h"

namespace {

struct TAnzahl { // how many teams a class has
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

// For each class number, the course number of each leg, or 0 if the leg's course isn't forked.
using TForkedBahnen = std::map<int, std::vector<int>>;

TForkedBahnen ReadForkedBahnen(const TKarteiTable& katDB) {
    TTableCursor kats(katDB), bahnen(TKarteiTable(katDB.DatabaseName(), Bahnen::Table));
    std::set<int> forked;
    for (TRecordReader bahn(bahnen); bahn.Next();) {
        if (bahn[Bahnen::AnzVar].toInt() > 1) forked.insert(bahn[Bahnen::BahnNr].toInt());
    }
    TForkedBahnen gabelungen;
    for (const TRaceKat& kat : ReadKats(kats)) {
        for (const int bahnNr : kat.Bahnen()) {
            gabelungen[kat.KatNr].push_back(forked.contains(bahnNr) ? bahnNr : 0);
        }
    }
    return gabelungen;
}

// Compares only the legs that both classes have.
bool DifferOnCommonLegs(const std::vector<int>& former, const std::vector<int>& current) {
    const auto [before, after] = std::ranges::mismatch(former, current);
    return before != former.end() && after != current.end();
}

void UpdateVakantPlan(TTableCursor& kats, TAnzahlen before, TAnzahlen after) {
    TryChanges(kats, [&] {
        for (kats.First(); !kats.Eof(); kats.Next()) {
            const int katNr = kats.FieldByName(Kat::KatNr).AsInteger();
            const TAnzahl formerCount = before[katNr], newCount = after[katNr];
            TField& plan = kats.FieldByName(Kat::Vakant);
            const bool follows = plan.AsInteger() == formerCount.Vakant ||
                                 (formerCount.Alle > 0 && newCount.Alle == 0);
            if (plan.IsNull() || !follows || plan.AsInteger() == newCount.Vakant) continue;
            kats.StoreValues({&plan}, {newCount.Vakant});
        }
    });
}

} // namespace

TTeamFollowUp::TTeamStates TTeamFollowUp::Read(const TKarteiTable& teilnDB) {
    TTableCursor teams(teilnDB);
    TTeamStates plaetze;
    for (TRecordReader team(teams); team.Next();) {
        plaetze[team[Teiln::IdNr].toInt()] = {team[Teiln::KatNr].toInt(),
                                              team[Teiln::ClubNr] == VakantClubNr};
    }
    return plaetze;
}

void TTeamFollowUp::KeepPlannedVakantCounts() {
    for (auto& [team, platz] : before_) platz.IsVakant = false;
}

void TTeamFollowUp::Apply(const TKarteiTable& teilnDB, const TKarteiTable& katDB) const {
    const TTeamStates plaetze = Read(teilnDB);
    std::set<int> moved;
    for (const auto& [team, platz] : plaetze) {
        const auto former = before_.find(team);
        if (former != before_.end() && former->second.KatNr != platz.KatNr) moved.insert(team);
    }
    if (!moved.empty()) {
        TForkedBahnen gabelungen = ReadForkedBahnen(katDB);
        TTableCursor runners(TKarteiTable(katDB.DatabaseName(), TeilnSt::Table));
        for (const int team : moved) {
            const int former = before_.at(team).KatNr, newKatNr = plaetze.at(team).KatNr;
            if (!DifferOnCommonLegs(gabelungen[former], gabelungen[newKatNr])) continue;
            CopyKombisAndXtraPlaces(runners, team, FilterTeamAndReadKombis(runners, team), {});
        }
    }
    RecheckTeamCardsAfterCommit(*katDB.Database(), moved);
    const auto follow = [verz = katDB.DatabaseName(), before = Count(before_),
                         after = Count(plaetze)] {
        const TOutcome outcome = RunUnattended(LockWait, [&] {
            TTableCursor kats(TKarteiTable(verz, Kat::Table));
            UpdateVakantPlan(kats, before, after);
        });
        if (!outcome) qWarning().noquote() << "Teams changed:" << outcome.Error;
    };
    RunAfterCommit(*katDB.Database(), follow);
}
