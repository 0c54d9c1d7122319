#include "data/rules/courses/BahnPosten.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"

bool LocateBahnTeil(TDataSet& bahnTeilDB, int bahnNr, int tbNr, const QString& var) {
    return bahnTeilDB.Locate(Keys(BahnTeil::BahnNr, BahnTeil::TbNr, BahnTeil::Var),
                             QVariantList{bahnNr, tbNr, var}, loCaseInsensitive);
}

QList<int> ReadQVBahnPostenFromDB(const TDataSet& bahnTeilDB) {
    QList<int> posten;
    for (int i = 1; i <= MaxTeilPosten; ++i) {
        const TField& codeNr = bahnTeilDB.FieldByName(BahnTeil::CodeNr(i));
        if (codeNr.IsNull()) break;
        posten += codeNr.AsInteger();
    }
    return posten;
}

void SetQVBahnPosten(TDataSet& bahnTeilDB, const QList<int>& posten) {
    for (int i = 1; i <= MaxTeilPosten; ++i) {
        bahnTeilDB.FieldByName(BahnTeil::CodeNr(i))
            .SetValue(i <= posten.size() ? QVariant(posten[i - 1]) : QVariant());
    }
}

void WriteQVBahnPostenToDB(TDataSet& bahnTeilDB, const QList<int>& posten) {
    bahnTeilDB.Edit();
    try {
        SetQVBahnPosten(bahnTeilDB, posten);
        bahnTeilDB.Post();
    } catch (...) {
        bahnTeilDB.Cancel();
        throw;
    }
}

// Returns `assumed` if the course can't be found.
static bool IsSimpleModus(int bahnNr, bool assumed) {
    if (!AktWK()) return assumed;
    TTableCursor bahnen(AktWK()->CreateWKTable(Bahnen::Table));
    return bahnen.Locate(Bahnen::BahnNr, bahnNr)
               ? bahnen.FieldByName(Bahnen::SimpleModus).AsBoolean()
               : assumed;
}

TKombiTeile TeileOfKombi(int bahnNr, const QString& kombi, int simpleTbNr, TDataSet& bahnTeilDB) {
    return TeileOfKombi(kombi, simpleTbNr,
                        {.HasTeil =
                             [&](int tbNr, const QString& var) {
                                 return LocateBahnTeil(bahnTeilDB, bahnNr, tbNr, var);
                             },
                         .IsSimpleModus = [&] { return IsSimpleModus(bahnNr, simpleTbNr >= 0); }});
}

TKombiTeile TeileOfKombi(const QString& kombi, int simpleTbNr, const TBahnStructure& bahn) {
    const auto& has = bahn.HasTeil;
    const QString first = "A";
    const bool isForked = has(1, "B"), isSimple = simpleTbNr >= 0;
    if (!isForked && has(2, first) && bahn.IsSimpleModus()) {
        return isSimple && has(simpleTbNr, first) ? TKombiTeile{{simpleTbNr, first}}
                                                  : TKombiTeile();
    }
    TKombiTeile teile;
    for (int tbNr = 1; has(tbNr, first); ++tbNr) {
        const QString var = isForked ? kombi.mid(tbNr - 1, 1) : first;
        if (isForked && (isSimple || !has(tbNr, var))) return {};
        teile.emplace_back(tbNr, var);
    }
    return isForked && kombi.size() != teile.size() ? TKombiTeile() : teile;
}

QList<int> BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                                TDataSet& bahnTeilDB) {
    QList<int> posten;
    for (const auto& [tbNr, var] : TeileOfKombi(bahnNr, kombi, simpleTbNr, bahnTeilDB)) {
        if (LocateBahnTeil(bahnTeilDB, bahnNr, tbNr, var)) {
            posten += ReadQVBahnPostenFromDB(bahnTeilDB);
        }
    }
    const auto again = std::ranges::unique(posten);
    posten.erase(again.begin(), again.end());
    return posten;
}
