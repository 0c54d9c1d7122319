#include "data/rules/BahnPosten.h"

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

QList<int> BerechneQVSollPosten(int bahnNr, const QString& kombi, int simpleTbNr,
                                TDataSet& bahnTeilDB) {
    if (simpleTbNr >= 0) {
        if (!LocateBahnTeil(bahnTeilDB, bahnNr, simpleTbNr, "A")) return {};
        return ReadQVBahnPostenFromDB(bahnTeilDB);
    }
    QList<int> posten;
    for (int i = 0; i < kombi.size(); ++i) {
        if (!LocateBahnTeil(bahnTeilDB, bahnNr, i + 1, kombi[i])) return {};
        posten += ReadQVBahnPostenFromDB(bahnTeilDB);
    }
    return posten;
}
