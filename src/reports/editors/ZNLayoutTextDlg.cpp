#include "reports/editors/ZNLayoutTextDlg.h"

#include "framework/controls/edits/ZNCustomEdit.h"

TZNLayoutTextForm::TZNLayoutTextForm(QWidget* owner, const QString& caption,
                                     const QString& fixedText)
    : TBaseDlgForm(owner, "ZNLayoutTextForm"), Fixedtext(fixedText), caption_(caption) {
    miHilfe->hide();
    miHilfe->setEnabled(false);
    fld_Label = Named("fld_Label", new TZNLabel("Geben Sie den Text ein"));
    fld_FixedText = Named("fld_FixedText", new TZNTextEdit);
    fld_FixedText->setMinimumWidth(250);
    AddFormRows()->addRow(fld_Label, fld_FixedText);
}

void TZNLayoutTextForm::InitData() {
    setWindowTitle(caption_);
    fld_FixedText->setText(Fixedtext);
}

void TZNLayoutTextForm::ValidateData() {
    CheckEingabe(fld_FixedText);
}

void TZNLayoutTextForm::SaveData() {
    Fixedtext = fld_FixedText->text();
}
