#include "reports/print/ZNReportPrintPDF.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/print/PdfSurface.h"

void TZNReportPrintPDF::BeginPdf(TPdfSurface& pdf) {
    const TZNReportWriter& report = ReportWriter;
    BeginOutput(pdf,
                {.Margins = {report.PdfLRand, report.PdfORand, report.PdfRRand, report.PdfURand},
                 .Seitentrennen = report.PdfSeitenTrennen,
                 .Gap = 1});
}

void TZNReportPrintPDF::Print() {
    const TWaitCursor wait;
    TPdfSurface pdf(ReportWriter, ReportWriter.UploadFiles, FktStr, author_);
    const QScopedValueRollback own(own_, &pdf);
    BeginPdf(pdf);
    pdf.Open(static_cast<int>(Zeilen.size()));
    PrintPages();
    if (IsSplit() && Seite == 0) pdf.NewFile(TUploadFile::KeinHeader); // of an empty report
    pdf.Close();
}

void TZNReportPrintPDF::PrintKombiReport(TPdfSurface& pdf) {
    BeginPdf(pdf);
    PrintPages();
}

bool TZNReportPrintPDF::IsSplit() const {
    return own_ && ReportWriter.PdfDateienTrennen && ReportWriter.PdfSeitenTrennen;
}

void TZNReportPrintPDF::NewPage() {
    if (IsSplit() && (IsTrennseite || Seite == 0)) {
        own_->NewFile(Zeilen[aktZeile].zTyp == ztHeader ? aktZeile : TUploadFile::KeinHeader);
        Seite = 0; // whoever gets one of the files counts its pages
    }
    TZNReportPrintBase::NewPage();
}

void TZNReportPrintPDF::LineDone() {
    if (own_) own_->Step();
}
