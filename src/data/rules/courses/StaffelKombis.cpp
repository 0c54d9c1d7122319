#include "data/rules/courses/StaffelKombis.h"

#include "data/rules/Strecken.h"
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
                                                TeilnSt::Var, TeilnSt::TbNr});
    while (runner.Next()) {
        staffeln[runner.Value(0).toInt()].append(
            TLaeuferKombi{runner.Value(1).toInt(),
                          runner.Value(2).toInt(),
                          {runner.Value(3).toString(), VarToInt(runner.Value(4))}});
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
