#include "data/rules/courses/StaffelKombis.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
#include "data/rules/names/VakantClub.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

TKombi GetKombi(const TDataSet& teilnStDB) {
    return {teilnStDB.FieldByName(TeilnSt::Var).AsString(),
            VarToInt(teilnStDB.FieldByName(TeilnSt::TbNr).Value())};
}

QHash<int, TLaeuferKombis> ReadLaeuferKombis(TDataSet& teilnStDB) {
    QHash<int, TLaeuferKombis> staffeln;
    TRecordReader runner(teilnStDB, QStringList{TeilnSt::StIdNr, TeilnSt::IdNr, TeilnSt::LNr,
                                                TeilnSt::Var, TeilnSt::TbNr, TeilnSt::Name,
                                                TeilnSt::Vorname, TeilnSt::ChipNr});
    while (runner.Next()) {
        staffeln[runner.Value(0).toInt()].append(TLaeuferKombi{
            .IdNr = runner.Value(1).toInt(),
            .LNr = runner.Value(2).toInt(),
            .Kombi = {runner.Value(3).toString(), VarToInt(runner.Value(4))},
            .IsLeer = IsLeererPlatz(runner.Value(5).toString(), runner.Value(6).toString(),
                                    runner.Value(7).toInt())});
    }
    for (TLaeuferKombis& staffel : staffeln) {
        std::ranges::sort(staffel, {}, [](const TLaeuferKombi& each) {
            return std::tuple(each.Leg(), each.IsLeer, each.LNr);
        });
        for (qsizetype i = 1; i < staffel.size(); ++i) {
            if (staffel[i].Leg() == staffel[i - 1].Leg()) staffel[i].Karte += staffel[i - 1].Karte;
        }
    }
    return staffeln;
}

TLaeuferKombis ReadLaeuferKombis(TDataSet& teilnStDB, int stIdNr) {
    teilnStDB.SetFilter(FilterText(TeilnSt::StIdNr, stIdNr));
    if (!teilnStDB.Filtered()) teilnStDB.SetFiltered(true);
    teilnStDB.Refresh();
    return ReadLaeuferKombis(teilnStDB).value(stIdNr);
}

QHash<int, TLaeuferKombis> ReadKartenLaeufer(TDataSet& teilnDB, TDataSet& teilnStDB) {
    const QHash<int, TLaeuferKombis> all = ReadLaeuferKombis(teilnStDB);
    const QSet<int> vakant = ReadVakantplaetze(teilnDB);
    const auto isVakant = [&](int team) { return vakant.contains(team); };
    QHash<int, TLaeuferKombis> listed;
    for (const auto& [stIdNr, zeilen] : SortAllTeilnSt(teilnStDB, isVakant)) {
        const TLaeuferKombis laeufer = all.value(stIdNr);
        for (const TTeilnStZeile& zeile : zeilen) {
            const auto runner = std::ranges::find(laeufer, zeile.IdNr, &TLaeuferKombi::IdNr);
            if (runner != laeufer.end()) listed[stIdNr] += *runner;
        }
    }
    return listed;
}

void WriteKombi(TDataSet& teilnStDB, const TLaeuferKombi& runner, const TKombi& kombi) {
    if (runner.Kombi == kombi || !teilnStDB.Locate(TeilnSt::IdNr, runner.IdNr)) return;
    teilnStDB.Edit();
    teilnStDB.FieldByName(TeilnSt::Var).SetValue(kombi.Var);
    teilnStDB.FieldByName(TeilnSt::TbNr)
        .SetValue(kombi.TbNr == TKombi::KeinTbNr ? QVariant() : kombi.TbNr);
    teilnStDB.Post();
}

const TLaeuferKombi* FindVorlage(const TLaeuferKombis& vorlage, const TLaeuferKombi& runner) {
    const TLaeuferKombi* found = nullptr;
    for (const TLaeuferKombi& each : vorlage) {
        if (each.Leg() != runner.Leg()) continue;
        if (!found || each.Karte == runner.Karte) found = &each;
    }
    return found;
}

void CopyKombis(TKarteiTable& teilnStDB, int stIdNr, TLaeuferKombis staffel,
                const TLaeuferKombis& vorlage) {
    for (const TLaeuferKombi& karte : vorlage) {
        const auto places = std::ranges::count(staffel, karte.Leg(), &TLaeuferKombi::Leg);
        if (places < 2 || karte.Karte <= places) continue;
        // Behind the others, the leg's own place mostly repeats the first one.
        const auto first = std::ranges::find(vorlage, karte.Leg(), &TLaeuferKombi::Leg);
        if (!karte.IsXtra() && karte.Kombi == first->Kombi) continue;
        staffel += AddPlatz(teilnStDB, stIdNr, staffel, karte.Leg());
    }
    for (const TLaeuferKombi& runner : std::as_const(staffel)) {
        const TLaeuferKombi* const from = FindVorlage(vorlage, runner);
        WriteKombi(teilnStDB, runner, from ? from->Kombi : TKombi());
    }
}

TLaeuferKombi AddPlatz(TKarteiTable& teilnStDB, int stIdNr, const TLaeuferKombis& staffel,
                       int leg) {
    const auto places = static_cast<int>(std::ranges::count(staffel, leg, &TLaeuferKombi::Leg));
    AppendTeilnSt(teilnStDB, stIdNr, XtraLNr(leg, places));
    PostNumbered(teilnStDB);
    return {.IdNr = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger(),
            .LNr = XtraLNr(leg, places),
            .Karte = places + 1,
            .IsLeer = true};
}

QHash<int, QList<int>> ReadStaffelnByKat(TDataSet& teilnDB) {
    QHash<int, QList<int>> staffeln;
    for (TRecordReader team(teilnDB, QStringList{Teiln::KatNr, Teiln::IdNr}); team.Next();) {
        staffeln[VarToInt(team.Value(0))] += team.Value(1).toInt();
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
