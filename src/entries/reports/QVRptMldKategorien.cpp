#include "entries/reports/QVRptMldKategorien.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "data/export/KatExport.h"
#include "data/export/QVExportCSV.h"
#include "data/rules/LookupTexts.h"
#include "data/schema/QVTables.h"
#include "framework/formats/ReportValues.h"
#include "framework/tabledb/DBTables.h"
#include "reports/window/ReportFelder.h"
#include "tables/dataset/FilterText.h"

TQVRptMldKategorienForm::TQVRptMldKategorienForm(QWidget* owner)
    : TBaseReportForm(owner, "QVRptMldKategorienForm") {
    setWindowTitle("Kategorien");
    tvReportAuswahl->AddColumns({
        {"KatNr", "Nr", 60},
        {"KatKurz", "Kurz", 120},
        {"KatLang", "Lang", 220},
    });
    tvReportAuswahl->Column("KatNr").SetSortOrder(soAscending);
    tvReportAuswahl->SetDataSet(&AuswKatDB);
    AuswahlKey = "KatNr";
    AuswKatDB.SetFilter(FilterText("KatNr", ReserveKatNr, "<>"));
    AuswKatDB.SetFiltered(true);
}

void TQVRptMldKategorienForm::InitForm() {
    TBaseReportForm::InitForm();
    HelpContext = 2200;
    ReportWriter.SetReportId(2010001);
    LabelLayout.SetReportId(2010001);
}

// --- Tables ---

void TQVRptMldKategorienForm::LinkTables() {
    for (TKarteiTable* table : {&AuswKatDB, &KatDB, &KatTypDB}) AktWK()->LinkDB(*table);
}

void TQVRptMldKategorienForm::FillAuswahl() {
    OpenTable(AuswKatDB);
}

void TQVRptMldKategorienForm::CloseAuswahl() {
    CloseTable(AuswKatDB);
}

void TQVRptMldKategorienForm::OpenTables() {
    OpenTable(KatDB);
    OpenTable(KatTypDB);
}

void TQVRptMldKategorienForm::CloseTables() {
    CloseTable(KatDB);
    CloseTable(KatTypDB);
}

// --- Report and labels ---

QString TQVRptMldKategorienForm::GetKatTypText() {
    return GetKatTypName(KatDB.FieldByName("KatTyp1").Value(), KatTypDB);
}

QString TQVRptMldKategorienForm::GetXtraText() {
    QStringList legs;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        if (KatDB.FieldByName(LegField("Xtra", lNr)).AsBoolean()) legs << QString::number(lNr);
    }
    return legs.isEmpty() ? "-" : legs.join(',');
}

bool TQVRptMldKategorienForm::LoadKat(ILabelFields& felder, int katNr, bool asCurrency) {
    if (!KatLabelLoad(felder, katNr, KatDB)) return false;
    const auto writeFee = [&](const char* field, int feldId) {
        const QVariant fee = KatDB.FieldByName(field).Value();
        felder.WriteFeld(ZahlFeldToRptStr(fee, true, asCurrency), feldId);
    };
    writeFee("Startgeld", 17);
    writeFee("Startgeld2", 49);
    writeFee("StartgeldXtra", 168);
    felder.WriteFeld(IntFeldToRptStrNull(KatDB.FieldByName("AnzL").Value()), 81);
    felder.WriteFeld(GetKatTypText(), 54);
    felder.WriteFeld(GetXtraText(), 163);
    return true;
}

void TQVRptMldKategorienForm::WriteRecord(int katNr, TGridRecord) {
    TReportFelder zeile(ReportWriter, 1);
    if (LoadKat(zeile, katNr, true)) zeile.WriteList(katNr);
}

void TQVRptMldKategorienForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    LabelLayout.InsertFeldDef("QV_NoLegs", 81);
    LabelLayout.InsertFeldDef("Xtra", 163);
    LabelLayout.InsertFeldDef("Startgeld", 17);
    LabelLayout.InsertFeldDef("Cat_type", 54);
    LabelLayout.InsertFeldDef("Start_fee2", 49);
    LabelLayout.InsertFeldDef("Startgeld Xtra", 168);
    KatLabelFields(LabelLayout, false);
}

void TQVRptMldKategorienForm::WriteLabelFields(int katNr) {
    LabelPrintout->WriteFeld(WKTitel, lfWettkampf);
    LoadKat(*LabelPrintout, katNr, false);
}

// --- CSV ---

QString TQVRptMldKategorienForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0003_V12") + LoadExportCSVLabelKat();
}

QString TQVRptMldKategorienForm::GetCSVRecord(int katNr) {
    const TOLKatExport kat = LoadKatExport(katNr, KatDB);
    if (!kat.KatOK) return "???";
    const auto value = [&](const QString& field) { return KatDB.FieldByName(field).Value(); };
    QStringList legs{IntFeldToRptStrNull(value("AnzL"))};
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) legs << BoolFeldTo0X(value(LegField("Xtra", lNr)));
    return AktWK()->InitCSVLine() + CSVValues({kat.KatNr}) + CSVTexts({kat.KatKurz, kat.KatLang}) +
           CSVValues(legs) +
           CSVTexts({kat.Startgeld, ZahlFeldToRptStr(value("StartgeldXtra"), true, false),
                     kat.Startgeld2, GetKatTypText(), kat.KatTx});
}
