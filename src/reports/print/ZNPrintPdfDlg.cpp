#include "reports/print/ZNPrintPdfDlg.h"

#include "framework/controls/AddControls.h"
#include "reports/model/ZNReportWriter.h"

TZNPrintPdfForm::TZNPrintPdfForm(QWidget* owner, TZNReportWriter& report)
    : TPdfDlgBase(owner, "ZNPrintPdfForm", report), ReportWriter(report) {
    setWindowTitle("Bericht als PDF ausgeben");
    TZNGroupbox* group = AddGroup(Items, "gb_Seite", "Seiteneinstellungen");
    group->SetUserCanFold(false);
    fld_SeitenTrennen = AddCheckbox(group, "fld_SeitenTrennen", "Seiten trennen");
    AddSheetFields(group, "Raender in mm");

    fld_DateienTrennen->OnClick = [this] {
        if (fld_DateienTrennen->isChecked()) fld_SeitenTrennen->setChecked(true);
    };
    fld_SeitenTrennen->OnClick = [this] {
        if (!fld_SeitenTrennen->isChecked()) fld_DateienTrennen->setChecked(false);
    };
}

void TZNPrintPdfForm::PrepareForEMail() {
    TPdfDlgBase::PrepareForEMail();
    fld_SeitenTrennen->setChecked(true);
    fld_SeitenTrennen->setEnabled(false);
}

void TZNPrintPdfForm::InitData() {
    TPdfDlgBase::InitData();
    // Separate files need separate pages, even if the two stored settings differ.
    fld_SeitenTrennen->setChecked(ReportWriter.PdfSeitenTrennen || ReportWriter.PdfDateienTrennen);
}

void TZNPrintPdfForm::SaveData() {
    TPdfDlgBase::SaveData();
    if (!IsSendEMail) ReportWriter.PdfSeitenTrennen = fld_SeitenTrennen->isChecked();
}
