#include "startlists/checks/QVRptStlOrganisationKatPruefen.h"

#include "reports/window/InconsistencyLines.h"

TQVRptStlOrganisationKatPruefenForm::TQVRptStlOrganisationKatPruefenForm(QWidget* owner)
    : TStartCheckForm(
          owner, "QVRptStlOrganisationKatPruefenForm",
          {.Title = "Startlisten-Organisation pruefen", .ReportId = 4010002, .Help = 4010}) {}

void TQVRptStlOrganisationKatPruefenForm::WriteAll() {
    WriteKatsWithoutStart("Kategorien mit unvollstaendigen Angaben", 1);
    WriteInconsistencies(ReportWriter);
}
