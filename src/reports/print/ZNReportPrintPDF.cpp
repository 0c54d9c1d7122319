#include "reports/print/ZNReportPrintPDF.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/print/PdfSurface.h"

void TZNReportPrintPDF::BeginPdfOutput(TPdfSurface& pdf) {
    const TZNReportWriter& report = ReportWriter;
    BeginOutput(pdf,
                {.Margins = {report.PdfLRand, report.PdfORand, report.PdfRRand, report.PdfURand},
                 .Seitentrennen = report.PdfSeitenTrennen,
                 .Gap = 1});
}

void TZNReportPrintPDF::Print() {
    const TWaitCursor wait;
    TPdfSurface pdf(ReportWriter, ReportWriter.UploadFiles, FktStr, author_);
    const QScopedValueRollback own(ownPdf_, &pdf);
    BeginPdfOutput(pdf);
    pdf.Open(static_cast<int>(Zeilen.size()));
    PrintPages();
    if (IsSplitIntoFiles() && Seite == 0)
        pdf.BeginNextFile(TUploadFile::KeinHeader); // for an empty report
    pdf.Close();
}

void TZNReportPrintPDF::PrintKombiReport(TPdfSurface& pdf) {
    BeginPdfOutput(pdf);
    PrintPages();
}

bool TZNReportPrintPDF::IsSplitIntoFiles() const {
    return ownPdf_ && ReportWriter.PdfDateienTrennen && ReportWriter.PdfSeitenTrennen;
}

void TZNReportPrintPDF::NewPage() {
    if (IsSplitIntoFiles() && (IsTrennseite || Seite == 0)) {
        ownPdf_->BeginNextFile(Zeilen[aktZeile].zTyp == ztHeader ? aktZeile
                                                                 : TUploadFile::KeinHeader);
        Seite = 0; // each file has its own page numbers
    }
    TZNReportPrintBase::NewPage();
}

void TZNReportPrintPDF::AfterLine() {
    if (ownPdf_) ownPdf_->Step();
}
