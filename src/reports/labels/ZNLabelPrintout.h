// Prints labels with the printer settings of their layout, as one job.
#pragma once

#include "reports/labels/ZNLabelPrintBase.h"
#include "reports/print/PrinterSurface.h"

class TZNLabelPrintout : public TZNLabelPrintBase {
public:
    TZNLabelPrintout(const QString& title, const TZNLabelLayout& layout);

    // Without ShowBox and with KeepQuiet it lets no events through, unless the printer is the one
    // that asks for a file.
    void Print() override;
    // In place of Print, for a printer that isn't PdfPrinterName: a job that any thread can run. It
    // raises EPrinterError. This object is done then.
    std::function<void()> CreateJob();

private:
    std::shared_ptr<TPrinterSurface> paper_;
};
