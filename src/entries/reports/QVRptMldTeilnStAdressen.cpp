#include "entries/reports/QVRptMldTeilnStAdressen.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/AdressExport.h"
#include "data/export/CSVWriter.h"
#include "data/export/ClubExport.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/QVZeiten.h"
#include "framework/basics/DatasetTexts.h"
#include "framework/formats/ReportValues.h"
#include "framework/tabledb/DBTables.h"
#include "reports/window/ReportFelder.h"

#include <QScopeGuard>

static constexpr QSize FirstSize{1220, 700}; // an address is long

// The leg: "2", and "*2" for an extra runner.
static QString GetLNrText(TDataSet& teilnStDB) {
    const int lNr = teilnStDB.FieldByName("LNr").AsInteger();
    return teilnStDB.FieldByName("Xtra").AsBoolean() ? FormatStarredSeconds(lNr)
                                                     : IntFeldToRptStr(lNr);
}

TQVRptMldTeilnStAdressenForm::TQVRptMldTeilnStAdressenForm(QWidget* owner)
    : TBaseReportForm(owner, "QVRptMldTeilnStAdressenForm"),
      AuswMemDB("AuswTeilnMem", {{"IdNr", ftInteger},
                                 {"StartNr", ftInteger},
                                 {"LNr", ftInteger}, // leg 2 is 200, its extra runners 201, 202 …
                                 {"Club", ftString},
                                 {"StBez", ftString},
                                 {"KatKurz", ftString},
                                 {"Name", ftString},
                                 {"Vorname", ftString},
                                 {"PLZ", ftString},
                                 {"Strasse", ftString},
                                 {"Ort", ftString}}) {
    setWindowTitle("Adressen Teilnehmer");
    tvReportAuswahl->AddColumns({
        {"IdNr", "Eingabereihenfolge", 60, cvHidden},
        {"Name", "Nachname", 120},
        {"Vorname", "", 100},
        {"StartNr", "Startnr", 60},
        {"Club", "", 220},
        {"StBez", "Bez", 80},
        {"LNr", "QV_Strecke", 60},
        {"KatKurz", "Kategorie", 80},
        {"PLZ", "", 60},
        {"Strasse", "", 150},
        {"Ort", "Adr. Ort", 160},
    });
    tvReportAuswahl->Column("PLZ").Alignment = Qt::AlignRight;
    tvReportAuswahl->Column("LNr").OnGetDisplayText = [this](TGridRecord row, QString& text) {
        const int lNr = tvReportAuswahl->Value(row, "LNr").toInt();
        text = (lNr % 100 > 0 ? "*" : "") + QString::number(lNr / 100);
    };
    tvReportAuswahl->Column("Name").SetSortOrder(soAscending);
    tvReportAuswahl->Column("Vorname").SetSortOrder(soAscending);
    tvReportAuswahl->SetDataSet(&AuswMemDB);
    AuswahlKey = "IdNr";
    resize(FirstSize);
}

void TQVRptMldTeilnStAdressenForm::InitForm() {
    TBaseReportForm::InitForm();
    ReportWriter.SetReportId(2010019);
    LabelLayout.SetReportId(2010019);
    NameCol = &tvReportAuswahl->Column("Name");
    VornameCol = &tvReportAuswahl->Column("Vorname");
}

// --- Tables ---

void TQVRptMldTeilnStAdressenForm::LinkTables() {
    for (TKarteiTable* table : {&AdressDB, &ClubDB, &KatDB, &TeilnDB, &TeilnStDB}) {
        AktWK()->LinkDB(*table);
    }
}

void TQVRptMldTeilnStAdressenForm::OpenTables() {
    for (TKarteiTable* table : {&AdressDB, &ClubDB, &KatDB, &TeilnDB, &TeilnStDB}) {
        OpenTable(*table);
    }
}

void TQVRptMldTeilnStAdressenForm::CloseTables() {
    for (TKarteiTable* table : {&AdressDB, &ClubDB, &KatDB, &TeilnDB, &TeilnStDB}) {
        CloseTable(*table);
    }
}

bool TQVRptMldTeilnStAdressenForm::FindAdresseAndTeiln() {
    const QVariant adressIdNr = TeilnStDB.FieldByName("AdressIdNr").Value();
    return adressIdNr.toInt() > 0 && AdressDB.Locate("IdNr", adressIdNr) &&
           TeilnDB.Locate("IdNr", TeilnStDB.FieldByName("StIdNr").Value());
}

bool TQVRptMldTeilnStAdressenForm::FindTeilnSt(int idNr) {
    return TeilnStDB.Locate("IdNr", idNr) && FindAdresseAndTeiln() &&
           ClubDB.Locate("ClubNr", TeilnDB.FieldByName("ClubNr").Value());
}

// --- Selection ---

void TQVRptMldTeilnStAdressenForm::FillAuswahl() {
    const TGridUpdate still(*tvReportAuswahl);
    const auto close = qScopeGuard([this] { CloseTables(); });
    AuswMemDB.EmptyTable();
    AuswMemDB.Open();
    OpenTables();
    for (TeilnStDB.First(); !TeilnStDB.Eof(); TeilnStDB.Next()) {
        if (FindAdresseAndTeiln()) AppendTeilnSt();
    }
}

void TQVRptMldTeilnStAdressenForm::AppendTeilnSt() {
    const int lNr = TeilnStDB.FieldByName("LNr").AsInteger();
    const bool isXtra = TeilnStDB.FieldByName("Xtra").AsBoolean();
    AuswMemDB.Append();
    const auto set = [this](const char* field, const QVariant& value) {
        AuswMemDB.FieldByName(field).SetValue(value);
    };
    CopyRecordFields(AdressDB, AuswMemDB);
    CopyRecordFields(TeilnDB, AuswMemDB);
    CopyRecordFields(TeilnStDB, AuswMemDB); // last: number and name are the runner's
    set("LNr", isXtra ? lNr : lNr * 100);
    set("PLZ", AdressDB.FieldByName("PLZ").AsString().rightJustified(10));
    set("Club", GetClubText(TeilnDB.FieldByName("ClubNr").Value(), ClubDB, false));
    set("KatKurz", GetKatKurz(TeilnDB.FieldByName("KatNr").Value(), KatDB));
    AuswMemDB.Post();
}

void TQVRptMldTeilnStAdressenForm::CloseAuswahl() {
    AuswMemDB.Close();
}

// --- Report and labels ---

void TQVRptMldTeilnStAdressenForm::LoadTeilnSt(ILabelFields& felder) {
    const QVariant katNr = TeilnDB.FieldByName("KatNr").Value();
    AdressLabelLoad(felder, AdressDB.FieldByName("IdNr").Value(), &AdressDB, 0,
                    fld_NameLayout->NameLayout());
    felder.WriteFeld(GetKatLang(katNr, KatDB), 3);
    felder.WriteFeld(GetKatKurz(katNr, KatDB), 15);
    felder.WriteFeld(TeilnDB.FieldByName("StBez").AsString(), 83);
    felder.WriteFeld(IntFeldToRptStrNull(TeilnDB.FieldByName("StartNr").Value()), 5);
    felder.WriteFeld(GetLNrText(TeilnStDB), 30);
    ClubLabelLoad(felder, ClubDB.FieldByName("ClubNr").Value(), ClubDB);
}

// Labels are addressed to the name in the address, the list tells who runs.
void TQVRptMldTeilnStAdressenForm::WriteRecord(int idNr, TGridRecord) {
    if (!FindTeilnSt(idNr)) return;
    TReportFelder zeile(ReportWriter, 1);
    LoadTeilnSt(zeile);
    zeile.WriteFeld(GetNameStr(TeilnStDB, fld_NameLayout->NameLayout()), 145);
    zeile.WriteFeld(TeilnStDB.FieldByName("Name").AsString(), 144);
    zeile.WriteFeld(TeilnStDB.FieldByName("Vorname").AsString(), 146);
    zeile.WriteList(idNr);
}

void TQVRptMldTeilnStAdressenForm::DefineLabelFields() {
    LabelLayout.InsertCommonFeldDef();
    LabelLayout.InsertFeldDef("Stnr", 5);
    LabelLayout.InsertFeldDef("Kat", 15);
    LabelLayout.InsertFeldDef("Kategorie", 3);
    LabelLayout.InsertFeldDef("Bez", 83);
    LabelLayout.InsertFeldDef("Lnr", 30);
    AdressLabelFields(LabelLayout);
    ClubLabelFields(LabelLayout);
}

void TQVRptMldTeilnStAdressenForm::WriteLabelFields(int idNr) {
    if (!FindTeilnSt(idNr)) return;
    LabelPrintout->WriteFeld(WKTitel, lfWettkampf);
    LoadTeilnSt(*LabelPrintout);
}

// --- CSV ---

QString TQVRptMldTeilnStAdressenForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0019") + CSVLabels({"Stnr", "Lnr", "Bez", "Kategorie"}) +
           ClubCSVLabel(false) + AdressCSVLabel();
}

QString TQVRptMldTeilnStAdressenForm::GetCSVRecord(int idNr) {
    if (!FindTeilnSt(idNr)) return AktWK()->InitCSVLine() + CSVValues({"???"});
    return AktWK()->InitCSVLine() +
           CSVValues({IntFeldToRptStrNull(TeilnDB.FieldByName("StartNr").Value()),
                      GetLNrText(TeilnStDB)}) +
           CSVTexts({TeilnDB.FieldByName("StBez").AsString(),
                     GetKatLang(TeilnDB.FieldByName("KatNr").Value(), KatDB)}) +
           ClubCSVLine(TeilnDB.FieldByName("ClubNr").Value(), ClubDB, nullptr, false) +
           AdressCSVLine(TeilnStDB.FieldByName("AdressIdNr").Value(), &AdressDB);
}
