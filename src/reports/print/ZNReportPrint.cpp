#include "reports/print/ZNReportPrint.h"

#include "reports/print/PrinterSurface.h"
#include "reports/print/ZNPrintBox.h"

void TZNReportPrint::Print() {
    const TZNReportWriter& report = ReportWriter;
    TPrinterSurface paper(report, TPrinterSurface::puTenthMM);
    BeginOutput(paper, {.Margins = {report.LRand, report.ORand, report.RRand, report.URand},
                        .Seitentrennen = report.SeitenTrennen,
                        .Gap = 1.5});
    PrintPages();

    const TFormPtr box =
        ShowBox ? ActivatePrinterAndShowBox(report, FktStr) : TFormPtr<TZNPrintBox>();
    const int kopien = std::max(1, report.Kopien);
    for (int kopie = 1; kopie <= kopien; ++kopie) {
        if (box && kopien > 1) box->ShowCopyNumber(kopie, kopien);
        if (box) box->ProcessEventsOrAbort();
        paper.Print(FktStr);
    }
}
