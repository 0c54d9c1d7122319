#include "data/rules/cards/HolderReader.h"

#include "data/race/RaceReader.h"
#include "data/rules/XtraLNr.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"
#include "tables/dataset/RecordReader.h"

TCardHolder ReadCardHolder(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    const TRaceLauf lauf = ReadLauf(teilnStDB, teilnDB, katDB);
    return {.IdNr = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger(),
            .KatStart = ReadKatOfTeam(teilnDB, katDB).StartZ1,
            .Start = lauf.Start,
            .Ziel = lauf.Ziel.Wert,
            .IsOut = IsWithoutHandover(lauf.Ziel)};
}

namespace {

struct THolderRecord {
    int LNrSort, IdNr, Team;
    auto operator<=>(const THolderRecord&) const = default;
};

std::vector<THolderRecord> FindHolders(TDataSet& teilnStDB, int chipNr, const char* field) {
    const TFilterGuard filter(teilnStDB);
    teilnStDB.SetFilter(FilterText(field, chipNr));
    teilnStDB.SetFiltered(true);
    std::vector<THolderRecord> found;
    for (TRecordReader runner(teilnStDB); runner.Next();) {
        found.push_back({SortLNr(runner[TeilnSt::LNr].toInt()), runner[TeilnSt::IdNr].toInt(),
                         runner[TeilnSt::StIdNr].toInt()});
    }
    std::ranges::sort(found);
    return found;
}

} // namespace

void ForEachCardHolder(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB, int chipNr,
                       const std::function<void()>& atHolder, const char* chipNrField) {
    for (const THolderRecord& holder : FindHolders(teilnStDB, chipNr, chipNrField)) {
        if (!teilnDB.Locate(Teiln::IdNr, holder.Team)) continue;
        const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
        if (katNr == ReserveKatNr || !katDB.Locate(Kat::KatNr, katNr)) continue;
        if (teilnStDB.Locate(TeilnSt::IdNr, holder.IdNr)) atHolder();
    }
}
