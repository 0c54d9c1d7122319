#include "data/rules/courses/StaffelKombis.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/names/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

TKombi GetKombi(const TDataSet& teilnStDB) {
    return {teilnStDB.FieldByName(TeilnSt::Var).AsString(),
            VarToInt(teilnStDB.FieldByName(TeilnSt::TbNr).Value())};
}

static void SortAndNumberMaps(TLaeuferKombis& staffel) {
    std::ranges::sort(staffel, {}, [](const TLaeuferKombi& place) { return SortLNr(place.LNr); });
    for (int leg = 0, last = 0; TLaeuferKombi & place : staffel) {
        if (std::exchange(leg, place.Leg()) != place.Leg()) last = 0;
        const bool isInFront = std::ranges::any_of(staffel, [&](const TLaeuferKombi& other) {
            return other.Leg() == leg && other.LNr > place.LNr && !other.IsNobody;
        });
        place.MapNr = place.IsNobody && isInFront ? 0 : ++last;
    }
}

QHash<int, TLaeuferKombis> ReadKombisByTeam(TDataSet& teilnStDB) {
    QHash<int, TLaeuferKombis> staffeln;
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        staffeln[runner[TeilnSt::StIdNr].toInt()].append(TLaeuferKombi{
            .IdNr = runner[TeilnSt::IdNr].toInt(),
            .LNr = runner[TeilnSt::LNr].toInt(),
            .Kombi = {runner[TeilnSt::Var].toString(), VarToInt(runner[TeilnSt::TbNr])},
            .IsNobody = IsNobodyEntered(runner[TeilnSt::Name].toString(),
                                        runner[TeilnSt::Vorname].toString(),
                                        runner[TeilnSt::ChipNr].toInt())});
    }
    for (TLaeuferKombis& staffel : staffeln) SortAndNumberMaps(staffel);
    return staffeln;
}

TLaeuferKombis FilterTeamAndReadKombis(TDataSet& teilnStDB, int stIdNr) {
    teilnStDB.SetFilter(FilterText(TeilnSt::StIdNr, stIdNr));
    if (!teilnStDB.Filtered()) teilnStDB.SetFiltered(true);
    teilnStDB.Refresh();
    return ReadKombisByTeam(teilnStDB).value(stIdNr);
}

QHash<int, TLaeuferKombis> ReadRunnersWithMaps(TDataSet& teilnDB, TDataSet& teilnStDB) {
    const QHash<int, TLaeuferKombis> all = ReadKombisByTeam(teilnStDB);
    const QSet<int> vakant = ReadVakantTeams(teilnDB);
    const auto isVakant = [&](int team) { return vakant.contains(team); };
    QHash<int, TLaeuferKombis> listed;
    for (const auto& [stIdNr, zeilen] : SortedRunnersByTeam(teilnStDB, isVakant)) {
        const TLaeuferKombis laeufer = all.value(stIdNr);
        for (const TLaeuferKombi& place : laeufer) {
            const bool isSpare = place.IsNobody && HasKombiAndLegMapsDiffer(laeufer, place);
            const bool isListed = std::ranges::count(zeilen, place.IdNr, &TTeilnStZeile::IdNr) > 0;
            if (isSpare || isListed) listed[stIdNr] += place;
        }
    }
    return listed;
}

void WriteKombi(TDataSet& teilnStDB, TLaeuferKombi& runner, const TKombi& kombi) {
    if (runner.Kombi == kombi || !teilnStDB.Locate(TeilnSt::IdNr, runner.IdNr)) return;
    runner.Kombi = kombi;
    teilnStDB.Edit();
    teilnStDB.FieldByName(TeilnSt::Var).SetValue(kombi.Var);
    teilnStDB.FieldByName(TeilnSt::TbNr)
        .SetValue(kombi.TbNr == TKombi::NoTbNr ? QVariant() : kombi.TbNr);
    teilnStDB.Post();
}

// Returns the leg's forkings by map number, followed by those of places without a map.
static QList<TKombi> KombisOfLegByMapNr(const TLaeuferKombis& staffel, int leg) {
    QList<TKombi> karten, freie;
    for (const TLaeuferKombi& place : staffel) {
        if (place.Leg() != leg || place.Kombi == TKombi()) continue;
        (place.MapNr > 0 ? karten : freie) += place.Kombi;
    }
    return karten + freie;
}

static bool AreAllEqual(const QList<TKombi>& karten) {
    return karten.count(karten.value(0)) == karten.size();
}

TLaeuferKombi FirstRunnerOfLeg(const TLaeuferKombis& staffel, int leg) {
    for (const TLaeuferKombi& place : staffel) {
        if (place.Leg() == leg && place.MapNr == 1) return place;
    }
    return {};
}

TKombi KombiOfMap(const TLaeuferKombis& staffel, int leg, int karte) {
    const QList<TKombi> karten = KombisOfLegByMapNr(staffel, leg);
    return karten.value(karte - 1, AreAllEqual(karten) ? karten.value(0) : TKombi());
}

bool HasKombiAndLegMapsDiffer(const TLaeuferKombis& staffel, const TLaeuferKombi& place) {
    return place.Kombi != TKombi() && place.Kombi != KombiOfMap(staffel, place.Leg(), 0);
}

bool HaveSameKombis(const TLaeuferKombis& one, const TLaeuferKombis& other) {
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        const QList<TKombi> karten = KombisOfLegByMapNr(one, leg),
                            others = KombisOfLegByMapNr(other, leg);
        const bool areAlike = AreAllEqual(karten) && AreAllEqual(others);
        if (areAlike ? karten.value(0) != others.value(0) : karten != others) return false;
    }
    return true;
}

void WriteKombiOfPlacesWithoutMap(TDataSet& teilnStDB, TLaeuferKombis& staffel, int leg) {
    const TKombi kombi = KombiOfMap(staffel, leg, 0);
    for (TLaeuferKombi& place : staffel) {
        if (place.Leg() == leg && place.MapNr == 0) WriteKombi(teilnStDB, place, kombi);
    }
}

void CopyKombisAndXtraPlaces(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                             const TLaeuferKombis& vorlage) {
    for (int leg = 1; leg <= MaxLegs; ++leg) {
        const QList<TKombi> karten = KombisOfLegByMapNr(vorlage, leg);
        if (AreAllEqual(karten) || FirstRunnerOfLeg(staffel, leg).LNr == 0) continue;
        const auto hasLast = [&](const TLaeuferKombi& place) {
            return place.Leg() == leg && place.MapNr == karten.size();
        };
        while (std::ranges::none_of(staffel, hasLast))
            AppendEmptyXtraPlace(teilnStDB, stIdNr, staffel, leg);
    }
    for (TLaeuferKombi& place : staffel) {
        WriteKombi(teilnStDB, place, KombiOfMap(vorlage, place.Leg(), place.MapNr));
    }
}

int AppendEmptyXtraPlace(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis& staffel, int leg) {
    int last = 0;
    for (const TLaeuferKombi& place : staffel) {
        if (place.Leg() == leg) last = std::max(last, SplitLNr(place.LNr).XtraNr);
    }
    const int lNr = XtraLNr(leg, last + 1);
    AppendUnpostedTeilnSt(teilnStDB, stIdNr, lNr);
    PostWithNewIdNr(teilnStDB);
    staffel.append({.IdNr = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger(), .LNr = lNr});
    SortAndNumberMaps(staffel);
    return lNr;
}

QHash<int, QList<int>> ReadStaffelnByKat(TDataSet& teilnDB) {
    QHash<int, QList<int>> staffeln;
    for (TRecordReader team(teilnDB); team.Next();) {
        staffeln[VarToInt(team[Teiln::KatNr])] += team[Teiln::IdNr].toInt();
    }
    return staffeln;
}

const QList<int>& TSollPosten::Of(int bahnNr, const TKombi& kombi) {
    const auto [entry, isNew] = known_.try_emplace({bahnNr, kombi.Var, kombi.TbNr});
    if (isNew && bahnNr > 0) {
        entry->second = BerechneQVSollPosten(bahnNr, kombi.Var, kombi.TbNr, bahnTeilDB_);
    }
    return entry->second;
}
