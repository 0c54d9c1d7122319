#include "finish/lists/QVRptZielChipsSchnellwertungAuswahl.h"

#include "data/rules/XtraWertung.h"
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
    return LoadSplitTicketLayout(*this,
                                 [this] { return TQVRptZielChipsBaseForm::ReadLabelLayout(); });
}

void TQVRptZielChipsSchnellwertungAuswahlForm::SaveLayoutGeneral() {
    ReportWriter.SaveGeneralSettings();
    SaveSplitTicketLayoutId(*this);
}

void TQVRptZielChipsSchnellwertungAuswahlForm::BeforeWrite() {
    TQVRptZielChipsBaseForm::BeforeWrite();
    listed_.clear();
}

TReportFelder
TQVRptZielChipsSchnellwertungAuswahlForm::BuildLaeuferZeile(const TZielLaeufer& laeufer) {
    listed_.insert_or_assign(laeufer.IdNr, PersonKeyOf(laeufer));
    return TQVRptZielChipsBaseForm::BuildLaeuferZeile(laeufer);
}

void TQVRptZielChipsSchnellwertungAuswahlForm::WriteLabelFields(int idNr) {
    if (!ticketTables_) ticketTables_.emplace(*AktWK());
    const int currentIdNr =
        LocateRunnerAndGetCurrentIdNr(listed_.at(idNr), idNr, ticketTables_->TeilnSt);
    LabelPrintout->WriteFeld(WKTitel, Feld::Wettkampf);
    WriteSplitTicket(*LabelPrintout, LabelLayout, currentIdNr, *ticketTables_, Formats());
}

void TQVRptZielChipsSchnellwertungAuswahlForm::CloseTables() {
    ticketTables_.reset();
    TQVRptZielChipsBaseForm::CloseTables();
}
