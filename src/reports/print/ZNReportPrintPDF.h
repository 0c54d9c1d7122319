// Writes a report into a PDF file, or each of its groups into a numbered file. Afterwards the
// report's UploadFiles contains their names.
#pragma once

#include "reports/print/ZNReportPrintBase.h"

class TPdfSurface;

class TZNReportPrintPDF : public TZNReportPrintBase {
public:
    TZNReportPrintPDF(TZNReportWriter& report, const TReportHead& head)
        : TZNReportPrintBase(report, head), author_(head.WKStr) {}

    void Print() override;
    // Adds the report's pages to a file that another output is writing.
    void PrintKombiReport(TPdfSurface& pdf);

private:
    void BeginPdfOutput(TPdfSurface& pdf);
    bool IsSplitIntoFiles() const;
    void NewPage() override;
    void AfterLine() override;

    const QString author_;
    TPdfSurface* ownPdf_ = nullptr; // set only while Print runs
};
