#include "finish/lists/QVRptZielChips.h"

#include "framework/controls/AddControls.h"
#include "framework/formats/RptFontStyle.h"

static constexpr char NurManuell[] = "Nur bearbeitete Chips";

TQVRptZielChipsForm::TQVRptZielChipsForm(QWidget* owner)
    : TQVRptZielChipsBaseForm(owner, "QVRptZielChipsForm",
                              {.Title = "Chips", .ReportId = ChipReport::Chips}) {
    auto* const panel = new TZNMenuPanel(Qt::Horizontal);
    panel->Items->setContentsMargins(6, 0, 6, 0);
    AuswahlMenu->Items->addWidget(panel);
    fld_NurManuell = AddCheckbox(panel, "fld_NurManuell", NurManuell);
}

void TQVRptZielChipsForm::BeforeWrite() {
    TQVRptZielChipsBaseForm::BeforeWrite();
    if (!fld_NurManuell->isChecked()) return;
    WriteBetweenBlankLines(RptMark::Bold + (" ***** " + MLText(NurManuell) + " ***** "));
}

bool TQVRptZielChipsForm::AcceptChip() {
    return !fld_NurManuell->isChecked() || ChipTeilnRpt->ManuellZeit.isValid();
}
