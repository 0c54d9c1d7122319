#include "data/rules/courses/StartNrKombis.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/RecordReader.h"

#include <algorithm>
#include <ranges>

// --- The teams as they are stored ---

bool TStartNrKombis::TStaffel::HasKombis() const {
    return std::ranges::any_of(
        Laeufer, [](const TLaeuferKombi& runner) { return runner.Kombi != TKombi(); });
}

bool TStartNrKombis::TStaffel::HasSameKombis(const TStaffel& other) const {
    if (!HasKombis() && !other.HasKombis()) return true;
    return KatNr == other.KatNr && HaveSameKombis(Laeufer, other.Laeufer);
}

std::vector<TStartNrKombis::TStaffel> TStartNrKombis::Read() {
    std::vector<TStaffel> staffeln;
    const QHash<int, TLaeuferKombis> laeufer = ReadKombisByTeam(staffeln_.TeilnSt);
    for (TRecordReader team(staffeln_.Teiln); team.Next();) {
        if (team[Teiln::KatNr] == ReserveKatNr) continue;
        const int idNr = team[Teiln::IdNr].toInt();
        staffeln.push_back({idNr, VarToInt(team[Teiln::KatNr]),
                            std::max(0, team[Teiln::StartNr].toInt()), laeufer.value(idNr)});
    }
    return staffeln;
}

TStartNrKombis::TStartNrKombis(TStaffelTables& staffeln)
    : staffeln_(staffeln), formerStaffeln_(Read()) {}

// --- Who gets what ---

// Sorts the teams of each class by bib number. Teams without a number come last.
std::map<int, TStartNrKombis::TStaffeln>
TStartNrKombis::ByKat(const std::vector<TStaffel>& staffeln) {
    std::map<int, TStaffeln> kats;
    for (const TStaffel& staffel : staffeln) kats[staffel.KatNr].push_back(&staffel);
    for (TStaffeln& kat : kats | std::views::values) {
        std::ranges::stable_sort(kat, {}, [](const TStaffel* staffel) {
            return std::pair(staffel->StartNr == 0, staffel->StartNr);
        });
    }
    return kats;
}

std::map<int, const TStartNrKombis::TStaffel*>
TStartNrKombis::KombiSourcesOf(TStaffeln staffeln, TStaffeln formerStaffeln) {
    std::map<int, const TStaffel*> sources;
    const auto take = [&](const std::function<bool(const TStaffel&, const TStaffel&)>& fits) {
        std::erase_if(staffeln, [&](const TStaffel* staffel) {
            const auto source = std::ranges::find_if(
                formerStaffeln, [&](const TStaffel* former) { return fits(*staffel, *former); });
            if (source == formerStaffeln.end()) return false;
            sources[staffel->IdNr] = *source;
            formerStaffeln.erase(source);
            return true;
        });
    };
    const auto isSameNr = [](const TStaffel& staffel, const TStaffel& former) {
        return staffel.StartNr > 0 && staffel.StartNr == former.StartNr;
    };
    const auto isSame = [](const TStaffel& staffel, const TStaffel& former) {
        return staffel.IdNr == former.IdNr;
    };
    // If two teams had the same number, the one that still has it keeps its forkings.
    take([&](const auto& a, const auto& b) { return isSame(a, b) && isSameNr(a, b); });
    take(isSameNr);
    take([](const auto& a, const auto& b) { return a.StartNr > 0 && b.StartNr > 0; });
    take(isSame);
    take([](const auto&, const auto&) { return true; }); // so that no forking gets lost
    return sources;
}

void TStartNrKombis::RestoreKombisOfStartNrs() {
    const std::vector<TStaffel> currentStaffeln = Read();
    std::map<int, TStaffeln> formerByKat = ByKat(formerStaffeln_);
    for (const auto& [katNr, staffeln] : ByKat(currentStaffeln)) {
        const TStaffeln& former = formerByKat[katNr];
        // Skips a class without bib numbers: teams with a number come first.
        if (former.empty() || former.front()->StartNr == 0) continue;
        std::map<int, const TStaffel*> sources = KombiSourcesOf(staffeln, former);
        for (const TStaffel* staffel : staffeln) {
            const TStaffel* const source = sources[staffel->IdNr];
            const bool wasHere = std::ranges::any_of(
                former, [&](const TStaffel* other) { return other->IdNr == staffel->IdNr; });
            if (!source && !wasHere) continue;
            // Skips a team that keeps its own forkings, unless all its places were empty. Copying
            // could give the forkings to the wrong runners: it finds runners by their map numbers,
            // which change when a runner is removed. An empty team had no runner to remove.
            const bool isSame = source && source->IdNr == staffel->IdNr;
            if (isSame && !std::ranges::all_of(source->Laeufer, &TLaeuferKombi::IsNobody)) continue;
            // If there is no `source`, deletes the team's forkings: another team has them now.
            CopyKombisAndXtraPlaces(staffeln_.TeilnSt, staffel->IdNr, staffel->Laeufer,
                                    source ? source->Laeufer : TLaeuferKombis());
        }
    }
}

int TStartNrKombis::CountStartNrsWithChangedKombis() {
    std::multimap<int, const TStaffel*> formerByStartNr;
    std::set<int> numbered; // classes that had bib numbers
    for (const TStaffel& staffel : formerStaffeln_) {
        formerByStartNr.emplace(staffel.StartNr, &staffel);
        if (staffel.StartNr > 0) numbered.insert(staffel.KatNr);
    }
    return static_cast<int>(std::ranges::count_if(Read(), [&](const TStaffel& staffel) {
        if (staffel.StartNr == 0) return false;
        const auto [first, last] = formerByStartNr.equal_range(staffel.StartNr);
        if (first == last) return staffel.HasKombis() && numbered.contains(staffel.KatNr);
        return std::none_of(
            first, last, [&](const auto& former) { return staffel.HasSameKombis(*former.second); });
    }));
}
