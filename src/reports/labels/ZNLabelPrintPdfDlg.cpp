#include "reports/labels/ZNLabelPrintPdfDlg.h"

#include "reports/model/ZNLabelLayout.h"

TZNLabelPrintPdfForm::TZNLabelPrintPdfForm(QWidget* owner, TZNLabelLayout& layout)
    : TPdfDlgBase(owner, "ZNLabelPrintPdfForm", layout), Sheet(Items), LabelLayout(layout) {
    setWindowTitle("Etiketten als PDF ausgeben");
    AddSheet(Sheet.Group, "Raender in mm (Seite)");
}

// The list itself may be in a file of its own.
QString TZNLabelPrintPdfForm::ListTitle() const {
    return TPdfDlgBase::ListTitle() + " - " + MLText("Etiketten");
}

void TZNLabelPrintPdfForm::InitData() {
    TPdfDlgBase::InitData();
    Sheet.Show(LabelLayout);
}

void TZNLabelPrintPdfForm::ValidateData() {
    Sheet.CheckEingabe(*this);
    TPdfDlgBase::ValidateData();
}

void TZNLabelPrintPdfForm::SaveData() {
    TPdfDlgBase::SaveData();
    Sheet.Store(LabelLayout);
    // A label in a file of its own has the whole page.
    if (LabelLayout.PdfDateienTrennen && !IsSendEMail) {
        LabelLayout.AnzSpalten = LabelLayout.AnzReihen = 1;
    }
}
