#include "entries/rules/ChipEintrag.h"

#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/FilterText.h"

TChipField FindFieldForNextChip(const TDataSet& teilnStDB, bool needsTwoChips) {
    if (!needsTwoChips) return {TeilnSt::ChipNr, true};
    const bool hasSecond = !teilnStDB.FieldByName(TeilnSt::ChipNrBck).IsNull();
    if (teilnStDB.FieldByName(TeilnSt::ChipNr).IsNull()) return {TeilnSt::ChipNr, hasSecond};
    return hasSecond ? TChipField() : TChipField{TeilnSt::ChipNrBck, true};
}

QSet<int> TeamsWithChip(const TKarteiTable& teilnStDB, const QVariant& chipNr) {
    TTableCursor runners(teilnStDB);
    runners.SetFilter(FilterText(TeilnSt::ChipNr, chipNr));
    runners.SetFiltered(true);
    const TField& team = runners.FieldByName(TeilnSt::StIdNr);
    QSet<int> teams;
    for (runners.First(); !runners.Eof(); runners.Next()) teams << team.AsInteger();
    return teams;
}

bool IsChipOnOneLegOnly(const TKarteiTable& currentRunner) {
    const auto legOf = [](const TDataSet& runner) {
        return std::pair(runner.FieldByName(TeilnSt::StIdNr).AsInteger(),
                         SplitLNr(runner.FieldByName(TeilnSt::LNr).AsInteger()).Leg);
    };
    TTableCursor runners(currentRunner);
    runners.SetFilter(
        FilterText(TeilnSt::ChipNr, currentRunner.FieldByName(TeilnSt::ChipNr).Value()));
    runners.SetFiltered(true);
    for (runners.First(); !runners.Eof(); runners.Next()) {
        if (legOf(runners) != legOf(currentRunner)) return false;
    }
    return true;
}
