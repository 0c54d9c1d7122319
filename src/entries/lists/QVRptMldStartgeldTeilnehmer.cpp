#include "entries/lists/QVRptMldStartgeldTeilnehmer.h"

#include "data/competition/QVWKDaten.h"
#include "data/export/CSVWriter.h"
#include "framework/formats/ReportValues.h"

TQVRptMldStartgeldTeilnehmerForm::TQVRptMldStartgeldTeilnehmerForm(QWidget* owner)
    : TQVRptMldMeldungenTeilnehmerForm(
          owner, "QVRptMldStartgeldTeilnehmerForm",
          {.Title = "Startgelder nach Staffeln", .ReportId = 2010011, .LabelId = 2010011}) {}

void TQVRptMldStartgeldTeilnehmerForm::WriteTeamLine(TReportFelder& zeile,
                                                     const TMldStaffel& staffel, int lfdNr) {
    TQVRptMldMeldungenTeilnehmerForm::WriteTeamLine(zeile, staffel, lfdNr);
    WriteMieten(zeile, staffel);
    gesamt_ += StaffelRechnung(staffel, *AktWK());
}

void TQVRptMldStartgeldTeilnehmerForm::AfterWrite() {
    ReportWriter.WriteLeer();
    ReportWriter.WriteCondFF(5);
    WriteRechnung(ReportWriter, gesamt_);
    ReportWriter.WriteLeer();
}

// --- Receipts ---

void TQVRptMldStartgeldTeilnehmerForm::DefineLabelFields() {
    TQVRptMldMeldungenTeilnehmerForm::DefineLabelFields();
    LabelLayout.InsertFeldDefs({Feld::Sondergeld});
}

void TQVRptMldStartgeldTeilnehmerForm::WriteLabels() {
    if (!Quittungen.WriteLabels()) TQVRptMldMeldungenTeilnehmerForm::WriteLabels();
}

void TQVRptMldStartgeldTeilnehmerForm::WriteLabelFields(int idNr) {
    TQVRptMldMeldungenTeilnehmerForm::WriteLabelFields(idNr);
    const TMldStaffel* const staffel = Meldungen().FindStaffel(idNr);
    if (!staffel) return;
    const TCents mieten = StaffelRechnung(*staffel, *AktWK()).Mieten.Betrag;
    LabelPrintout->WriteFeld(BetragText(mieten), Feld::Sondergeld);
}

// --- CSV ---

QString TQVRptMldStartgeldTeilnehmerForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0007") +
           CSVLabels({"Stnr", "Staffel", "Kategorie", "Startgeld", "Bezahlt", MietenText})
               .chopped(1);
}

QString TQVRptMldStartgeldTeilnehmerForm::GetCSVRecord(int idNr) {
    const TMldStaffel* const staffel = Meldungen().FindStaffel(idNr);
    if (!staffel) return "???";
    return AktWK()->InitCSVLine() + CSVValues({IntFeldToRptStr(staffel->StartNr)}) +
           CSVTexts({staffel->Name(), staffel->Kat->KatLang, ZahlText(staffel->IstStartgeld)}) +
           CSVValues({BoolFeldTo0X(staffel->Bezahlt)}) +
           CSVTexts({ZahlText(StaffelRechnung(*staffel, *AktWK()).Mieten.Betrag)});
}
