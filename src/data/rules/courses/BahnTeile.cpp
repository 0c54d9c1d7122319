#include "data/rules/courses/BahnTeile.h"

#include "data/rules/TableChanges.h"
#include "data/rules/courses/BahnPosten.h"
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
    InitBahnTeilRec(bahnTeilDB);
    bahnTeilDB.FieldByName(BahnTeil::BahnNr).SetValue(bahnNr);
    bahnTeilDB.FieldByName(BahnTeil::TbNr).SetValue(tbNr);
    bahnTeilDB.FieldByName(BahnTeil::Var).SetValue(var);
    PostWithNewIdNr(bahnTeilDB);
}

namespace {

struct TTeilCounts {
    int AnzTb;
    int AnzVar;

    // In simple mode the variants are stored as parts.
    static TTeilCounts Of(const TDataSet& bahnenDB, int anzTb, int anzVar) {
        const bool isSimple = anzTb > 0 && bahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean();
        return isSimple ? TTeilCounts{anzVar, 1} : TTeilCounts{anzTb, anzVar};
    }
    bool Has(int tbNr, const QString& var) const {
        return tbNr <= AnzTb && var.toUpper() <= VarName(AnzVar);
    }
};

} // namespace

static void AdjustTeileToCounts(TKarteiTable& bahnTeilDB, int bahnNr, const TTeilCounts& zahlen) {
    const auto [anzTb, anzVar] = zahlen;
    for (int tbNr = 1; tbNr <= anzTb; ++tbNr) {
        for (int var = 1; var <= anzVar; ++var) {
            if (LocateBahnTeil(bahnTeilDB, bahnNr, tbNr, VarName(var))) continue;
            AppendBahnTeil(bahnTeilDB, bahnNr, tbNr, VarName(var));
        }
    }
    const TField& tbNr = bahnTeilDB.FieldByName(BahnTeil::TbNr);
    const TField& var = bahnTeilDB.FieldByName(BahnTeil::Var);
    for (bahnTeilDB.First(); !bahnTeilDB.Eof();) {
        if (zahlen.Has(tbNr.AsInteger(), var.AsString())) {
            bahnTeilDB.Next();
        } else {
            bahnTeilDB.Delete();
        }
    }
}

void FilterAndAdjustBahnTeile(const TDataSet& bahnenDB, TKarteiTable& bahnTeilDB, int anzTb,
                              int anzVar) {
    const int bahnNr = bahnenDB.FieldByName(Bahnen::BahnNr).AsInteger();
    FilterBahnTeile(bahnTeilDB, bahnNr);
    AdjustTeileToCounts(bahnTeilDB, bahnNr, TTeilCounts::Of(bahnenDB, anzTb, anzVar));
}

bool HasBahnTeil(const TDataSet& bahnenDB, int tbNr, const QString& var) {
    return TTeilCounts::Of(bahnenDB, bahnenDB.FieldByName(Bahnen::AnzTb).AsInteger(),
                           bahnenDB.FieldByName(Bahnen::AnzVar).AsInteger())
        .Has(tbNr, var);
}
