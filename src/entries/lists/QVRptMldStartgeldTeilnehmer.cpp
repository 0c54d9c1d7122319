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
    WriteMietChipBetrag(zeile, staffel);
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
    const TCents mieten = StaffelRechnung(*staffel, *AktWK()).MietChips.Betrag;
    LabelPrintout->WriteFeld(BetragText(mieten), Feld::Sondergeld);
}

// --- CSV ---

QString TQVRptMldStartgeldTeilnehmerForm::GetCSVHeader() {
    return AktWK()->InitCSVLabel("0007") +
           CSVLabels({"Stnr", "Staffel", "Kategorie", "Startgeld", "Bezahlt", MietChipText})
               .chopped(1);
}

QString TQVRptMldStartgeldTeilnehmerForm::GetCSVRecord(int idNr) {
    const TMldStaffel* const staffel = Meldungen().FindStaffel(idNr);
    if (!staffel) return "???";
    return AktWK()->InitCSVLine() + CSVValueColumns({IntFeldToRptStr(staffel->StartNr)}) +
           CSVTextColumns(
               {staffel->Name(), staffel->Kat->KatLang, ExportBetragText(staffel->IstStartgeld)}) +
           CSVValueColumns({BoolFeldTo0X(staffel->Bezahlt)}) +
           CSVTextColumns({ExportBetragText(StaffelRechnung(*staffel, *AktWK()).MietChips.Betrag)});
}
