#include "reports/labels/ZNLabelPrintout.h"

#include "reports/print/ZNPrintBox.h"

TZNLabelPrintout::TZNLabelPrintout(const QString& title, const TZNLabelLayout& layout)
    : TZNLabelPrintBase(title, layout),
      paper_(std::make_shared<TPrinterSurface>(PrintLabelLayout, TPrinterSurface::puPixel)) {
    PrintLabelLayout.CalcLabelSize();
}

void TZNLabelPrintout::Print() {
    BeginOutput(*paper_);
    const TFormPtr box =
        ShowBox ? ActivatePrinterAndShowBox(PrintLabelLayout, Titel) : TFormPtr<TZNPrintBox>();
    paper_->Clear();
    PrintLabels();
    if (box) box->ProcessEventsOrAbort();
    paper_->Print(Titel);
}

std::function<void()> TZNLabelPrintout::CreateJob() {
    BeginOutput(*paper_);
    PrintLabels();
    return TPrinterSurface::CreateJob(std::move(paper_), Titel);
}
