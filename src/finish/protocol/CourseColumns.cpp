#include "finish/protocol/CourseColumns.h"

#include "data/export/LabelFields.h"
#include "data/rules/courses/StaffelKombis.h"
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

    const TKombi kombi = GetKombi(dbs.TeilnStDB);
    const TKombiLaenge laenge =
        CalcKombiLaenge(bahn->AsInteger(), *dbs.BahnTeilDB, kombi.Var, kombi.TbNr);
    if (laenge.Kombi.isEmpty()) return;
    zeile.WriteFeld(GetBahnLaengeStr(laenge.Km, laenge.Hm), Feld::BahnLaenge);
    zeile.WriteFeld(laenge.Kombi, Feld::Kombi);
}
