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
    const QHash<int, TLaeuferKombis> laeufer = ReadLaeuferKombis(staffeln_.TeilnSt);
    TRecordReader team(staffeln_.Teiln, QStringList{Teiln::IdNr, Teiln::KatNr, Teiln::StartNr});
    while (team.Next()) {
        if (team.Value(1) == ReserveKatNr) continue;
        const int idNr = team.Value(0).toInt();
        staffeln.push_back({idNr, VarToInt(team.Value(1)), std::max(0, team.Value(2).toInt()),
                            laeufer.value(idNr)});
    }
    return staffeln;
}

TStartNrKombis::TStartNrKombis(TStaffelTables& staffeln)
    : staffeln_(staffeln), formerStaffeln_(Read()) {}

// --- Who gets what ---

// Those without a number come last.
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

std::map<int, const TStartNrKombis::TStaffel*> TStartNrKombis::KombiSourcesOf(TStaffeln now,
                                                                              TStaffeln before) {
    std::map<int, const TStaffel*> sources;
    const auto take = [&](const std::function<bool(const TStaffel&, const TStaffel&)>& fits) {
        std::erase_if(now, [&](const TStaffel* staffel) {
            const auto source = std::ranges::find_if(
                before, [&](const TStaffel* former) { return fits(*staffel, *former); });
            if (source == before.end()) return false;
            sources[staffel->IdNr] = *source;
            before.erase(source);
            return true;
        });
    };
    const auto isSameNr = [](const TStaffel& staffel, const TStaffel& former) {
        return staffel.StartNr > 0 && staffel.StartNr == former.StartNr;
    };
    const auto isSame = [](const TStaffel& staffel, const TStaffel& former) {
        return staffel.IdNr == former.IdNr;
    };
    // Two teams may have had one number.
    take([&](const auto& a, const auto& b) { return isSame(a, b) && isSameNr(a, b); });
    take(isSameNr);
    take([](const auto& a, const auto& b) { return a.StartNr > 0 && b.StartNr > 0; });
    take(isSame);
    take([](const auto&, const auto&) { return true; }); // nothing that was distributed gets lost
    return sources;
}

void TStartNrKombis::ReassignKombis() {
    const std::vector<TStaffel> now = Read();
    std::map<int, TStaffeln> before = ByKat(formerStaffeln_);
    for (const auto& [katNr, staffeln] : ByKat(now)) {
        const TStaffeln& former = before[katNr];
        // The first one has a number if any of them has.
        if (former.empty() || former.front()->StartNr == 0) continue;
        std::map<int, const TStaffel*> sources = KombiSourcesOf(staffeln, former);
        for (const TStaffel* staffel : staffeln) {
            const TStaffel* const source = sources[staffel->IdNr];
            const bool wasHere = std::ranges::any_of(
                former, [&](const TStaffel* other) { return other->IdNr == staffel->IdNr; });
            if (!source && !wasHere) continue;
            // Whoever was there keeps his map, also when one of his mates is gone.
            const bool isSame = source && source->IdNr == staffel->IdNr;
            if (isSame && !std::ranges::all_of(source->Laeufer, &TLaeuferKombi::IsNobody)) continue;
            // Without a source its maps are somebody else's now.
            CopyKombis(staffeln_.TeilnSt, staffel->IdNr, staffel->Laeufer,
                       source ? source->Laeufer : TLaeuferKombis());
        }
    }
}

int TStartNrKombis::CountStartNrsWithOtherKombis() {
    std::multimap<int, const TStaffel*> before;
    std::set<int> numbered; // classes: others have no maps by numbers yet
    for (const TStaffel& staffel : formerStaffeln_) {
        before.emplace(staffel.StartNr, &staffel);
        if (staffel.StartNr > 0) numbered.insert(staffel.KatNr);
    }
    return static_cast<int>(std::ranges::count_if(Read(), [&](const TStaffel& staffel) {
        if (staffel.StartNr == 0) return false;
        const auto [first, last] = before.equal_range(staffel.StartNr);
        if (first == last) return staffel.HasKombis() && numbered.contains(staffel.KatNr);
        return std::none_of(
            first, last, [&](const auto& former) { return staffel.HasSameKombis(*former.second); });
    }));
}
