#include "reports/print/ZNPrintDlg.h"

#include "framework/controls/AddControls.h"
#include "reports/model/ZNReportWriter.h"

TZNPrintDlgForm::TZNPrintDlgForm(QWidget* owner, TZNReportWriter& report)
    : TPrinterDlgBase(owner, "ZNPrintDlgForm", report), ReportWriter(report) {
    setWindowTitle("Bericht drucken");
    fld_Size->setToolTip("Blattgroesse");

    TZNGroupbox* group = AddGroup(Items, "gb_Seite", "Seiteneinstellungen");
    group->SetUserCanFold(false);
    auto* line = new QHBoxLayout;
    group->Items->addLayout(line);
    fld_DrSeitenTrennen = AddCheckbox(line, "fld_DrSeitenTrennen", "Seiten trennen");
    line->addStretch();
    line->addWidget(new TZNLabel("Kopien:"));
    line->addWidget(fld_DrKopien = CreateTwoDigitSpinEdit("fld_DrKopien", 1));
    Raender = new TMarginEdits("fld_Dr", "Raender in mm");
    group->Items->addWidget(Raender, 0, Qt::AlignHCenter);
}

void TZNPrintDlgForm::InitData() {
    const TZNReportWriter& report = ReportWriter;
    fld_DrSeitenTrennen->setChecked(report.SeitenTrennen);
    fld_DrKopien->SetValue(report.Kopien);
    Raender->SetValues(report.ORand, report.LRand, report.RRand, report.URand, 10);
    TPrinterDlgBase::InitData();
}

void TZNPrintDlgForm::ShowSizes() {
    fld_Size->setText(PrintableSizeText() + ' ' + MLText("mm_Millimeter"));
}

void TZNPrintDlgForm::ValidateData() {
    CheckEingabe(fld_DrKopien);
    Raender->CheckEingabe(*this);
}

void TZNPrintDlgForm::SaveData() {
    TZNReportWriter& report = ReportWriter;
    report.SeitenTrennen = fld_DrSeitenTrennen->isChecked();
    report.Kopien = fld_DrKopien->IntValue();
    Raender->GetValues(report.ORand, report.LRand, report.RRand, report.URand, 10);
    TPrinterDlgBase::SaveData();
}
