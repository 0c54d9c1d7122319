#include "finish/protocol/CourseColumns.h"

#include "data/export/LabelFields.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/formats/ReportValues.h"

void WriteCourseColumns(ILabelFields& zeile, const TQVExportDBs& dbs, TDataSet& bahnenDB) {
    if (!dbs.KatDB.Locate(Kat::KatNr, dbs.TeilnDB.FieldByName(Teiln::KatNr).Value())) return;
    const TField* const bahn = dbs.KatDB.FindField(Kat::BahnNr(GetTeilnStLNr(dbs.TeilnStDB)));
    if (!bahn || bahn->IsNull() || !bahnenDB.Locate(Bahnen::BahnNr, bahn->Value())) return;
    zeile.WriteFeld(IntFeldToRptStr(bahn->Value()), Feld::BahnNr);
    zeile.WriteFeld(bahnenDB.FieldByName(Bahnen::Bez).AsString(), Feld::BahnBez);

    const bool isSimple = bahnenDB.FieldByName(Bahnen::SimpleModus).AsBoolean();
    const QVariant tbNr = dbs.TeilnStDB.FieldByName(TeilnSt::TbNr).Value();
    QString kombi = dbs.TeilnStDB.FieldByName(TeilnSt::Var).AsString();
    if (isSimple) kombi = tbNr.isNull() ? QString() : '#' + tbNr.toString();
    if (!isSimple || tbNr.toInt() > 0) {
        const TKombiLaenge laenge = CalcKombiLaenge(bahn->AsInteger(), *dbs.BahnTeilDB, kombi,
                                                    isSimple ? tbNr.toInt() : -1);
        kombi = laenge.Kombi;
        if (!kombi.isEmpty())
            zeile.WriteFeld(GetBahnLaengeStr(laenge.Km, laenge.Hm), Feld::BahnLaenge);
    }
    zeile.WriteFeld(kombi, Feld::Kombi);
}
