#include "reports/labels/ZNLabelPrintPdfDlg.h"

#include "platform/files/Files.h"
#include "reports/model/ZNLabelLayout.h"
#include "reports/output/OutputFiles.h"

TZNLabelPrintPdfForm::TZNLabelPrintPdfForm(QWidget* owner, TZNLabelLayout& layout)
    : TPdfDlgBase(owner, "ZNLabelPrintPdfForm", layout), Sheet(Items), LabelLayout(layout) {
    setWindowTitle("Etiketten als PDF ausgeben");
    AddSheetFields(Sheet.Group, "Raender in mm (Seite)");
}

static QString ListTitleSuffix() {
    return " - " + MLText("Etiketten");
}

// Adds a suffix, since the title becomes the file name, and the list's own PDF file has no suffix.
QString TZNLabelPrintPdfForm::ListTitle() const {
    return TPdfDlgBase::ListTitle() + ListTitleSuffix();
}

void TZNLabelPrintPdfForm::InitData() {
    TPdfDlgBase::InitData();
    Sheet.Show(LabelLayout);
    const TZNLabelLayout& layout = LabelLayout;
    Raender->SetValues(layout.ORandMM, layout.LRandMM, layout.RRandMM, layout.URandMM, 1);
    // The label layout stores the last file name, which may come from another list. If this name
    // was a proposal, replaces it by the proposal for this list.
    const QFileInfo last(fld_Dateiname->Dateiname());
    if (last.fileName().endsWith(ListTitleSuffix() + ".pdf")) {
        const QFileInfo own(ProposedFileName(Owner(), ListTitle(), ".pdf"));
        fld_Dateiname->SetDateinameOrDocuments(WithSlash(last.path()) + own.fileName());
    }
}

// Doesn't ask about small margins if the user hasn't changed them, since they fit the label sheet.
void TZNLabelPrintPdfForm::ConfirmOrMarkSmallMargins() {
    const TZNLabelLayout& layout = LabelLayout;
    std::array<int, 4> mm{};
    Raender->GetValues(mm[0], mm[1], mm[2], mm[3], 1);
    const std::array sheet{layout.ORandMM, layout.LRandMM, layout.RRandMM, layout.URandMM};
    if (mm != sheet) TPdfDlgBase::ConfirmOrMarkSmallMargins();
}

void TZNLabelPrintPdfForm::ValidateData() {
    Sheet.CheckEingabe(*this);
    TPdfDlgBase::ValidateData();
}

void TZNLabelPrintPdfForm::SaveData() {
    TPdfDlgBase::SaveData();
    Sheet.ApplyTo(LabelLayout);
    TZNLabelLayout& layout = LabelLayout;
    Raender->GetValues(layout.ORandMM, layout.LRandMM, layout.RRandMM, layout.URandMM, 1);
    // A label with a file of its own fills the whole page.
    if (LabelLayout.PdfDateienTrennen && !IsSendEMail) {
        LabelLayout.AnzSpalten = LabelLayout.AnzReihen = 1;
    }
}
