#include "courses/lists/QVRptBahnKategorien.h"

#include "data/competition/QVWKDaten.h"
#include "data/rules/names/LookupTexts.h"
#include "data/schema/OLTables.h"
#include "framework/formats/ReportValues.h"

static constexpr int LegLine = 2;

TQVRptBahnKategorienForm::TQVRptBahnKategorienForm(QWidget* owner)
    : TBahnListForm(owner, "QVRptBahnKategorienForm", "Zuordnung Kategorie - Bahn", 3070001) {
    mp_KatTyp->show();
    DefineTableAuswahl(Kat::Table,
                       {.Key = Kat::KatNr, .Without = ReserveKatNr, .SortBy = {Kat::KatNr}},
                       {{Kat::KatNr, "Nr", 60},
                        {Kat::KatKurz, "Kurz", 120},
                        {Kat::KatLang, "Lang", 220},
                        {Kat::KatTyp1, "Cat_type", 120}});
    TZNGridColumn& typ = tvReportAuswahl->Column(Kat::KatTyp1);
    typ.Alignment = Qt::AlignLeft;
    typ.OnGetDisplayText = [this](TGridRecord row, QString& text) {
        text = AuswKatTypDB.Active()
                   ? GetKatTypName(tvReportAuswahl->Value(row, Kat::KatTyp1), AuswKatTypDB)
                   : QString();
    };
    SetRecordTable(KatDB, Kat::KatNr);
    Line(1).Add({
        {Feld::KatNr, PositiveNumber(KatDB, Kat::KatNr)},
        {Feld::KatKurz, Text(KatDB, Kat::KatKurz)},
        {Feld::KatLang, Text(KatDB, Kat::KatLang)},
        {Feld::KatTyp,
         [this] { return GetKatTypName(KatDB.FieldByName(Kat::KatTyp1).Value(), KatTypDB); }},
    });
}

void TQVRptBahnKategorienForm::LinkTables() {
    TBahnListForm::LinkTables();
    WKOrArchivDaten().LinkDB(AuswKatTypDB);
    OpenTablePermanently(AuswKatTypDB);
}

void TQVRptBahnKategorienForm::BeforeWrite() {
    ReportWriter.HTMLColorZeile[1] = true;
    bahnen_ = ReadBahnDefs(BahnenDB);
}

void TQVRptBahnKategorienForm::WriteRecord(int katNr, TGridRecord) {
    if (!LocateRecord(katNr)) return;
    const TKatBahnen kat = GetKatBahnen(KatDB);
    ReportWriter.WriteCondFF(2 + kat.AnzL());
    WriteLine(1, katNr);
    ReportWriter.WriteLeer();
    for (int leg = 1; leg <= kat.AnzL(); ++leg) WriteLegCourseLine(leg, kat.BahnNr(leg));
    ReportWriter.WriteLeer();
    ReportWriter.WriteLeer();
}

void TQVRptBahnKategorienForm::WriteLegCourseLine(int leg, int bahnNr) {
    const TBahnDef bahn = bahnen_.value(bahnNr);
    TReportFelder zeile(ReportWriter, LegLine);
    zeile.WriteFeld(QString::number(leg), Feld::LNr);
    zeile.WriteFeld(IntFeldToRptStr(bahn.BahnNr), Feld::BahnNr);
    zeile.WriteFeld(bahn.Bez, Feld::BahnBez);
    zeile.WriteFeld(bahn.SimpleModus ? MLText("QV_SimpleMode") : IntFeldToRptStr(bahn.AnzVar),
                    Feld::AnzVar);
    zeile.WriteList(TReportZeile::KeinSatz);
}
