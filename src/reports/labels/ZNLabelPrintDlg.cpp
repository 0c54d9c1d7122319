#include "reports/labels/ZNLabelPrintDlg.h"

#include "framework/controls/AddControls.h"
#include "reports/model/Rounded.h"
#include "reports/model/ZNLabelLayout.h"

TZNLabelPrintDlgForm::TZNLabelPrintDlgForm(QWidget* owner, TZNLabelLayout& layout)
    : TPrinterDlgBase(owner, "ZNLabelPrintDlgForm", layout), Sheet(Items), LabelLayout(layout) {
    setWindowTitle("Etiketten drucken");
    fld_Size->setToolTip("Ganzes Blatt");
    InfoLine->addWidget(new TZNLabel("  //  "));
    fld_LabelSize = AddControl<TZNLabel>(InfoLine, "fld_LabelSize");
    fld_LabelSize->setToolTip("Ein Etikett");
    Raender = new TMarginEdits("fld_Dr", "Raender in mm (Seite)");
    Sheet.Group->Items->addWidget(Raender, 0, Qt::AlignHCenter);
}

void TZNLabelPrintDlgForm::InitData() {
    const TZNLabelLayout& layout = LabelLayout;
    Sheet.Show(layout);
    Raender->SetValues(layout.ORandMM, layout.LRandMM, layout.RRandMM, layout.URandMM, 1);
    TPrinterDlgBase::InitData();

    const auto update = [this] { ApplyPrinterChoice(); };
    for (TZNSpinEdit* edit : Raender->Edits()) edit->OnChange = update;
    for (TZNSpinEdit* edit : {Sheet.fld_AnzSpalten, Sheet.fld_AnzReihen}) edit->OnChange = update;
}

void TZNLabelPrintDlgForm::ApplySheetSettings(TZNLabelLayout& layout) const {
    Sheet.ApplyTo(layout);
    Raender->GetValues(layout.ORandMM, layout.LRandMM, layout.RRandMM, layout.URandMM, 1);
}

void TZNLabelPrintDlgForm::ShowSizes() {
    fld_Size->setText(PrintableSizeText());
    TZNLabelLayout trial(nullptr);
    ApplySheetSettings(trial);
    trial.CalcLabelSize();
    const int width = Rounded(double(trial.DruckBreite) / trial.AnzSpalten / trial.HorzFaktor);
    const int height = Rounded(double(trial.Druckhoehe) / trial.AnzReihen / trial.VertFaktor);
    const QString size = QString("%1 x %2 ").arg(width).arg(height) + MLText("mm_Millimeter");
    fld_LabelSize->setText(width > 0 && height > 0 ? size : QString());
}

void TZNLabelPrintDlgForm::ValidateData() {
    Sheet.CheckEingabe(*this);
    Raender->CheckEingabe(*this);
}

void TZNLabelPrintDlgForm::SaveData() {
    ApplySheetSettings(LabelLayout);
    TPrinterDlgBase::SaveData();
    LabelLayout.CalcLabelSize();
}
