#include "data/rules/BahnTeile.h"

#include "data/rules/BahnPosten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "tables/dataset/FilterText.h"

void FilterBahnTeile(TDataSet& bahnTeilDB, int bahnNr) {
    bahnTeilDB.SetFilter(FilterText(BahnTeil::BahnNr, bahnNr));
    bahnTeilDB.SetFiltered(true);
    bahnTeilDB.Refresh();
}

void AppendBahnTeil(TKarteiTable& bahnTeilDB, int bahnNr, int tbNr, const QString& var) {
    bahnTeilDB.Append();
    InitBAhnTeilRec(bahnTeilDB);
    bahnTeilDB.FieldByName(BahnTeil::BahnNr).SetValue(bahnNr);
    bahnTeilDB.FieldByName(BahnTeil::TbNr).SetValue(tbNr);
    bahnTeilDB.FieldByName(BahnTeil::Var).SetValue(var);
    PostNumbered(bahnTeilDB);
}

static void MatchTeile(TKarteiTable& bahnTeilDB, int bahnNr, int anzTb, int anzVar) {
    for (int tbNr = 1; tbNr <= anzTb; ++tbNr) {
        for (int var = 1; var <= anzVar; ++var) {
            if (LocateBahnTeil(bahnTeilDB, bahnNr, tbNr, VarName(var))) continue;
            AppendBahnTeil(bahnTeilDB, bahnNr, tbNr, VarName(var));
        }
    }
    const TField& tbNr = bahnTeilDB.FieldByName(BahnTeil::TbNr);
    const TField& var = bahnTeilDB.FieldByName(BahnTeil::Var);
    for (bahnTeilDB.First(); !bahnTeilDB.Eof();) {
        if (tbNr.AsInteger() > anzTb || var.AsString().toUpper() > VarName(anzVar)) {
            bahnTeilDB.Delete();
        } else {
            bahnTeilDB.Next();
        }
    }
}

void KorrBAhnTeile(const TDataSet& bahnenDB, TKarteiTable& bahnTeilDB, int anzTb, int anzVar) {
    const int bahnNr = bahnenDB.FieldByName(Bahnen::BahnNr).AsInteger();
    FilterBahnTeile(bahnTeilDB, bahnNr);
    if (anzTb > 0 && bahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean()) {
        MatchTeile(bahnTeilDB, bahnNr, anzVar, 1);
    } else {
        MatchTeile(bahnTeilDB, bahnNr, anzTb, anzVar);
    }
}
