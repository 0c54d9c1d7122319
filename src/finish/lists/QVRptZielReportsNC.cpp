#include "finish/lists/QVRptZielReportsNC.h"

TQVRptZielReportsNCForm::TQVRptZielReportsNCForm(QWidget* owner)
    : TQVRptZielReportsBaseForm(owner, "QVRptZielReportsNCForm",
                                {.Title = "Teilnehmer ohne Wertung", .ReportId = 5060004}) {}

void TQVRptZielReportsNCForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    if (laeufer.NCKen() != 0) WriteTeilnZeile(laeufer);
}

void TQVRptZielReportsNCForm::AfterWrite() {
    ReportWriter.WriteLeer();
    if (!TeilnGefunden) ReportWriter.WriteLog(MLText("+++ keine Teilnehmer ohne Wertung gefunden"));
    TQVRptZielReportsBaseForm::AfterWrite();
}
