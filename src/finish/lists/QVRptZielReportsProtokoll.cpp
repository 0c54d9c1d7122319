#include "finish/lists/QVRptZielReportsProtokoll.h"

TQVRptZielReportsProtokollForm::TQVRptZielReportsProtokollForm(QWidget* owner)
    : TQVRptZielReportsBaseForm(owner, "QVRptZielReportsProtokollForm",
                                {.Title = "Zielprotokoll", .ReportId = 5060001}) {}

void TQVRptZielReportsProtokollForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    if (laeufer.Ziel != Zeit::Keine || laeufer.NCKen() != 0) WriteTeilnZeile(laeufer);
}
