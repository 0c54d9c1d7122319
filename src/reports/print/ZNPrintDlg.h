// The dialog "Bericht drucken": printer, paper, margins and copies. OK stores them in the report.
#pragma once

#include "framework/controls/ZNCheckControls.h"
#include "reports/print/MarginEdits.h"
#include "reports/print/PrinterDlgBase.h"

class TZNReportWriter;

class TZNPrintDlgForm : public TPrinterDlgBase {
public:
    TZNPrintDlgForm(QWidget* owner, TZNReportWriter& report);

    TZNCheckbox* fld_DrSeitenTrennen;
    TZNSpinEdit* fld_DrKopien;
    TMarginEdits* Raender;

protected:
    void InitForm() override { HelpContext = 10120; }
    void InitData() override;
    void ShowSizes() override;
    void ValidateData() override;
    void SaveData() override;

private:
    TZNReportWriter& ReportWriter;
};
