// The dialog "Bericht als PDF ausgeben".
#pragma once

#include "reports/print/PdfDlgBase.h"

class TZNReportWriter;

class TZNPrintPdfForm : public TPdfDlgBase {
public:
    TZNPrintPdfForm(QWidget* owner, TZNReportWriter& report);

    void PrepareForEMail() override;

    TZNCheckbox* fld_SeitenTrennen; // always set if the files are separate

protected:
    void InitForm() override { HelpContext = 10320; }
    void InitData() override;
    void SaveData() override;

private:
    TZNReportWriter& ReportWriter;
};
