// Paper. The pages are collected first and go to the printer in one piece: a job that fails or is
// cancelled on the way has never begun, and other windows can print in between.
#pragma once

#include "reports/print/OutputSurface.h"

class TReportLayouts;

class TPrinterSurface : public TOutputSurface {
public:
    enum TUnit { puTenthMM, puPixel };
    // With the printer, paper and orientation of the layout, which must outlive it.
    TPrinterSurface(const TReportLayouts& layout, TUnit unit);

    void NewPage() override { pages_.emplace_back(); }
    void Draw(TDrawing drawing) override { pages_.back().push_back(std::move(drawing)); }

    // All pages as one job; none without pages. Raises what goes wrong, and aborts when the user
    // names no file for a printer that needs one.
    void Print(const QString& title) const;
    // The same for a printer that isn't PdfPrinterName, as a job that any thread can run. Whoever has
    // the job owns the surface; nobody else draws or measures with it any more.
    static std::function<void()> CreateJob(std::shared_ptr<const TPrinterSurface> surface,
                                           const QString& title);
    void Clear() { pages_.clear(); }

private:
    void Paint(QPainter& painter, int page) const;

    const TReportLayouts& layout_;
    std::vector<std::vector<TDrawing>> pages_;
};

void ActivateLayoutPrinter(const TReportLayouts& layout); // makes it the printer in use
QString PrinterErrorText(const QString& printer); // translated

// For SetPdfFileChooser: the program's own chooser. Where nobody is at the screen there is no file.
QString ChoosePrintFile(QWidget* owner, const QString& title);

// While one exists, what is printed into a file goes into a new one in the folder of the last
// output, and nobody is asked: for jobs that nobody has started.
class TAutomaticPrintFiles {
public:
    TAutomaticPrintFiles() { ++count_; }
    ~TAutomaticPrintFiles() { --count_; }
    TAutomaticPrintFiles(const TAutomaticPrintFiles&) = delete;

    static bool IsOn() { return count_ > 0; }

private:
    static inline int count_ = 0;
};
