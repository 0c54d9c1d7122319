// Prints labels as one job, with the printer settings of their layout.
#pragma once

#include "reports/labels/ZNLabelPrintBase.h"
#include "reports/print/PrinterSurface.h"

class TZNLabelPrintout : public TZNLabelPrintBase {
public:
    TZNLabelPrintout(const QString& title, const TZNLabelLayout& layout);

    // Doesn't process events if ShowBox is false and KeepQuiet is true, unless the printer asks for
    // a file name.
    void Print() override;
    // Returns a print job for another thread. The job throws EPrinterError if printing fails. The
    // printer must not be PdfPrinterName. Don't use this object after the call.
    std::function<void()> CreateJob();

private:
    std::shared_ptr<TPrinterSurface> paper_;
};
