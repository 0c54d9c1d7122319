// Collects the pages of an output, and sends them to the printer as one job when all are complete.
#pragma once

#include "reports/print/OutputSurface.h"

class TReportLayouts;

class TPrinterSurface : public TOutputSurface {
public:
    enum TUnit { puTenthMM, puPixel };
    // The layout must outlive this object.
    TPrinterSurface(const TReportLayouts& layout, TUnit unit);

    void NewPage() override { pages_.emplace_back(); }
    void Draw(TDrawing drawing) override { pages_.back().push_back(std::move(drawing)); }

    // Throws EPrinterError if printing fails. Throws EAbort if the printer writes into a file, but
    // the user doesn't choose a file.
    void Print(const QString& title) const;
    // Returns a job that prints the pages in any thread. The printer must not be PdfPrinterName.
    // Don't draw or measure with the surface afterwards.
    static std::function<void()> CreateJob(std::shared_ptr<const TPrinterSurface> surface,
                                           const QString& title);
    void Clear() { pages_.clear(); }

private:
    void Paint(QPainter& painter, int page) const;

    const TReportLayouts& layout_;
    std::vector<std::vector<TDrawing>> pages_;
};

void ActivateLayoutPrinter(const TReportLayouts& layout); // makes its printer the current one
QString PrinterErrorText(const QString& printer);         // translated

// The program's file dialog, for SetPdfFileChooser. Returns no file if the program runs unattended.
QString ChoosePrintFile(QWidget* owner, const QString& title);

// While this object exists, printing into a file asks for no name, but creates a new file in the
// folder of the last output. Use it for jobs that no user has started.
class TAutomaticPrintFiles {
public:
    TAutomaticPrintFiles() { ++count_; }
    ~TAutomaticPrintFiles() { --count_; }
    TAutomaticPrintFiles(const TAutomaticPrintFiles&) = delete;

    static bool IsOn() { return count_ > 0; }

private:
    static inline int count_ = 0;
};
