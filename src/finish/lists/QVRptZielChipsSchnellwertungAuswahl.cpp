#include "finish/lists/QVRptZielChipsSchnellwertungAuswahl.h"

#include "finish/readout/SplitTicket.h"

TQVRptZielChipsSchnellwertungAuswahlForm::TQVRptZielChipsSchnellwertungAuswahlForm(QWidget* owner)
    : TQVRptZielChipsBaseForm(owner, "QVRptZielChipsSchnellwertungAuswahlForm",
                              {.Title = "Schnellwertung - Auswahl",
                               .ReportId = ChipReport::Schnellwertung,
                               .LabelId = TicketLabelId}) {
    miLabel->setText("Schnellwertung");
    miLabel->setToolTip("Schnellwertungs-Abschnitte drucken");
}

void TQVRptZielChipsSchnellwertungAuswahlForm::DefineLabelFields() {
    TQVRptZielChipsBaseForm::DefineLabelFields();
    DefineSplitTicketFields(LabelLayout);
}

bool TQVRptZielChipsSchnellwertungAuswahlForm::ReadLabelLayout() {
    return ReadSplitTicketLayout(*this,
                                 [this] { return TQVRptZielChipsBaseForm::ReadLabelLayout(); });
}

void TQVRptZielChipsSchnellwertungAuswahlForm::SaveLayoutGeneral() {
    ReportWriter.SaveGeneralSettings();
    SaveSplitTicketLayout(*this);
}

void TQVRptZielChipsSchnellwertungAuswahlForm::WriteLabelFields(int idNr) {
    if (!ticketTables_) ticketTables_.emplace(*AktWK());
    LabelPrintout->WriteFeld(WKTitel, Feld::Wettkampf);
    WriteSplitTicket(*LabelPrintout, LabelLayout, idNr, *ticketTables_, Style());
}

void TQVRptZielChipsSchnellwertungAuswahlForm::CloseTables() {
    ticketTables_.reset();
    TQVRptZielChipsBaseForm::CloseTables();
}
