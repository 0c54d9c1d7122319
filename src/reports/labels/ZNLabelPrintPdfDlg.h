// The dialog "Etiketten als PDF ausgeben".
#pragma once

#include "reports/labels/LabelSheetEdits.h"
#include "reports/print/PdfDlgBase.h"

class TZNLabelPrintPdfForm : public TPdfDlgBase {
public:
    TZNLabelPrintPdfForm(QWidget* owner, TZNLabelLayout& layout);

    TLabelSheetEdits Sheet;

protected:
    void InitForm() override { HelpContext = 10340; }
    QString ListTitle() const override;
    void InitData() override;
    void ValidateData() override;
    void SaveData() override;
    void ConfirmOrMarkSmallMargins() override;

private:
    TZNLabelLayout& LabelLayout;
};
