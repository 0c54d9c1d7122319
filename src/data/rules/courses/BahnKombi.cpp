#include "data/rules/courses/BahnKombi.h"

#include "data/rules/courses/BahnPosten.h"
#include "data/rules/courses/BahnTeile.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/formats/ReportValues.h"

// --- Forkings ---

int RechneKombi(int anzTb, int anzVar) {
    int count = 1;
    for (int tbNr = 1; tbNr <= anzTb && count <= MaxKombi; ++tbNr) count *= anzVar;
    return std::min(count, MaxKombi);
}

int RechneKombiDB(const TDataSet& bahnenDB) {
    const QVariant anzTb = bahnenDB.FieldByName(Bahnen::AnzTb).Value();
    const QVariant anzVar = bahnenDB.FieldByName(Bahnen::AnzVar).Value();
    if (anzTb.isNull() || anzVar.isNull()) return 0;
    return std::max(0, RechneKombi(anzTb.toInt(), anzVar.toInt()));
}

// --- Length ---

static void AddTeilLaenge(const TDataSet& bahnTeilDB, TKombiLaenge& laenge) {
    laenge.Km += std::max(0.0, bahnTeilDB.FieldByName(BahnTeil::BahnKm).AsFloat());
    laenge.Hm += std::max(0, bahnTeilDB.FieldByName(BahnTeil::BahnHm).AsInteger());
    laenge.AnzPosten += static_cast<int>(ReadQVBahnPostenFromDB(bahnTeilDB).size());
}

// Returns the length of a course without forkings. If its only part has a name from an import, the
// result's Kombi contains this name.
static TKombiLaenge LaengeOfUnforkedBahn(int bahnNr, TDataSet& bahnTeilDB) {
    const qsizetype anzTb = TeileOfKombi(bahnNr, {}, -1, bahnTeilDB).size();
    if (anzTb == 0) return {};
    LocateBahnTeil(bahnTeilDB, bahnNr, 1, VarName(1));
    const bool isNamed = !bahnTeilDB.FieldByName(BahnTeil::ImportVar).AsString().isEmpty();
    return CalcKombiLaenge(bahnNr, bahnTeilDB, VarName(1).repeated(anzTb),
                           anzTb == 1 && isNamed ? 1 : -1);
}

TKombiLaenge CalcKombiLaenge(int bahnNr, TDataSet& bahnTeilDB, const QString& kombi,
                             int simpleTbNr) {
    const bool isSimple = simpleTbNr >= 1;
    const QString name = isSimple ? "#" + QString::number(simpleTbNr) : kombi;
    TKombiLaenge laenge{.Kombi = name};
    try {
        if (isSimple && LocateBahnTeil(bahnTeilDB, bahnNr, simpleTbNr, VarName(1))) {
            AddTeilLaenge(bahnTeilDB, laenge);
            const QString importVar = bahnTeilDB.FieldByName(BahnTeil::ImportVar).AsString();
            if (!importVar.isEmpty()) laenge.Kombi += " " + importVar;
            return laenge;
        }
        bool isThere = !isSimple && !kombi.isEmpty();
        for (int i = 0; !isSimple && i < kombi.size(); ++i) {
            const bool hasTeil = LocateBahnTeil(bahnTeilDB, bahnNr, i + 1, kombi[i]);
            if (hasTeil) AddTeilLaenge(bahnTeilDB, laenge);
            isThere &= hasTeil;
        }
        const TKombiLaenge single = isThere ? laenge : LaengeOfUnforkedBahn(bahnNr, bahnTeilDB);
        return single.Kombi.isEmpty() ? laenge : single;
    } catch (const std::exception&) {
        return {.Kombi = name};
    }
}

static QString LaengeAndClimbText(const QVariant& km, const QVariant& hm) {
    QStringList parts;
    if (!km.isNull()) parts += FloatFeldToRptStr(km, 3) + " " + MLText("km_Kilometer");
    if (!hm.isNull()) parts += IntFeldToRptStrNull(hm) + " " + MLText("Hm_Climbmeter");
    return parts.join(' ');
}

QString GetTeilBahnLaengeStr(const TDataSet& bahnTeilDB) {
    return LaengeAndClimbText(bahnTeilDB.FieldByName(BahnTeil::BahnKm).Value(),
                              bahnTeilDB.FieldByName(BahnTeil::BahnHm).Value());
}

QString GetBahnLaengeStr(double km, int hm) {
    return LaengeAndClimbText(km, hm > 0 ? QVariant(hm) : QVariant());
}
