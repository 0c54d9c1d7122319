#include "finish/lists/QVRptZielChipsPostenWerten.h"

#include "finish/evaluation/OLChipInsCode.h"
#include "framework/controls/forms/AllgemeinForms.h"

TQVRptZielChipsPostenWertenForm::TQVRptZielChipsPostenWertenForm(QWidget* owner)
    : TChipsRunForm(owner, "QVRptZielChipsPostenWertenForm",
                    {.Title = "Posten werten", .ReportId = ChipReport::PostenWerten}) {
    miRefresh->setToolTip("Weiteren Posten werten oder wiederholen");
    FixedIconImageIndex = 2;
}

void TQVRptZielChipsPostenWertenForm::RefreshReport() {
    {
        const TWaitCursor usual(false);
        const TFormPtr InsCodeForm(CreateForm<TOLChipInsCodeForm>(this));
        InsCodeNr = InsCodeForm->GetInsCodeNr();
    }
    activateWindow(); // closing the dialog has activated the window that opened this one
    IsCancelled = InsCodeNr <= 0;
    TChipsRunForm::RefreshReport();
}

void TQVRptZielChipsPostenWertenForm::BeforeWrite() {
    TChipsRunForm::BeforeWrite();
    WriteBeginLine("Start Posten werten:",
                   IsCancelled ? QString()
                               : QString("  %1 %2").arg(MLText("Posten")).arg(InsCodeNr));
}

bool TQVRptZielChipsPostenWertenForm::InspectForCorrection(const TZielLaeufer&) {
    return CreditControl(*ChipTeilnRpt, InsCodeNr);
}

std::vector<TCorrectedRunner>
TQVRptZielChipsPostenWertenForm::CorrectRunners(TCardTables& db, std::span<const int> idNrs) {
    return CreditControlForRunners(db, idNrs, InsCodeNr);
}
