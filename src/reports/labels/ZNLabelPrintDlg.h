// The dialog "Etiketten drucken": printer, paper, margins, columns and rows. OK stores the choices
// in the layout.
#pragma once

#include "reports/labels/LabelSheetEdits.h"
#include "reports/print/MarginEdits.h"
#include "reports/print/PrinterDlgBase.h"

class TZNLabelPrintDlgForm : public TPrinterDlgBase {
public:
    TZNLabelPrintDlgForm(QWidget* owner, TZNLabelLayout& layout);

    TZNLabel* fld_LabelSize;
    TLabelSheetEdits Sheet;
    TMarginEdits* Raender;

protected:
    void InitForm() override { HelpContext = 10200; }
    void InitData() override;
    void ShowSizes() override;
    void ValidateData() override;
    void SaveData() override;

private:
    void ApplySheetSettings(TZNLabelLayout& layout) const;

    TZNLabelLayout& LabelLayout;
};
