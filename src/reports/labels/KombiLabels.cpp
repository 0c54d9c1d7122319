#include "reports/labels/KombiLabels.h"

#include "reports/labels/ZNLabelPrintPDF.h"
#include "reports/labels/ZNLabelPrintout.h"
#include "reports/output/OutputRun.h"
#include "reports/print/ZNPrintBox.h"
#include "reports/print/ZNReportPrint.h"
#include "reports/print/ZNReportPrintPDF.h"
#include "reports/window/BaseReport.h"

#include <algorithm>

namespace {

// Gives KombiReport the paper and printer of the labels, and the font and margins of the window's
// report.
TZNReportWriter& SetUpKombiReport(TBaseReportForm& report) {
    if (!report.KombiReport) throw EAbstractError("KombiReport");
    TZNReportWriter& kombi = *report.KombiReport;
    const TZNReportWriter& own = report.ReportWriter;
    const TZNLabelLayout& labels = report.LabelLayout;
    kombi.ReadFromFile({}, kombi.aktLayoutId, true);
    kombi.ListTitel = own.ListTitel;
    kombi.DefaultFont = own.DefaultFont;

    kombi.Drucker = labels.Drucker;
    kombi.Orientation = labels.Orientation;
    std::tie(kombi.ORand, kombi.URand, kombi.LRand, kombi.RRand) =
        std::tie(own.ORand, own.URand, own.LRand, own.RRand);
    kombi.SeitenTrennen = false;
    kombi.Kopien = 1;

    std::tie(kombi.PdfORand, kombi.PdfURand, kombi.PdfLRand, kombi.PdfRRand) =
        std::tie(own.PdfORand, own.PdfURand, own.PdfLRand, own.PdfRRand);
    kombi.PdfSeitenTrennen = false;
    return kombi;
}

// For each label, writes the label and its small report, and then calls `output`.
void WriteAndOutputEachLabel(TBaseReportForm& report, ILabelPrint& labels,
                             const std::function<void(bool withReport)>& output) {
    TZNReportWriter& kombi = *report.KombiReport;
    const std::vector<TReportZeile> zeilen = report.ReportWriter.ZeilenListe;
    int headerIndex = TUploadFile::KeinHeader;
    for (int i = 0; i < std::ssize(zeilen); ++i) {
        if (zeilen[i].zTyp == ztHeader) headerIndex = i;
        if (zeilen[i].zTyp != report.rpt_ztLabel || zeilen[i].IdNr < 0) continue;
        kombi.ClearReport();
        // Begins a group for each label, because e-mails get one file for each group.
        labels.WriteNewHeader(headerIndex);
        labels.WriteNewLabel();
        report.WriteKombiLabel(zeilen[i].IdNr, kombi);
        output(std::ranges::count(kombi.ZeilenListe, ztHeader, &TReportZeile::zTyp) > 0);
    }
}

} // namespace

void PrintLabelsWithReports(TBaseReportForm& report, TZNLabelPrintout& labels) {
    TZNReportWriter& kombi = SetUpKombiReport(report);
    const TFormPtr box = ActivatePrinterAndShowBox(report.LabelLayout, MLText(kombi.ListTitel));
    labels.ShowBox = false;
    WriteAndOutputEachLabel(report, labels, [&](bool withReport) {
        box->ProcessEventsOrAbort();
        labels.Print();
        if (!withReport) return;
        TZNReportPrint pages(kombi, GetReportHead(report));
        pages.ShowBox = false;
        pages.Print();
    });
}

void PrintLabelsWithReports(TBaseReportForm& report, TZNLabelPrintPDF& labels) {
    TZNReportWriter& kombi = SetUpKombiReport(report);
    labels.InitForKombiLabel(report.ReportWriter.CountzTypRecords(report.rpt_ztLabel));
    report.LastMainDateiname = labels.Pdf.PdfMainDateiname;
    WriteAndOutputEachLabel(report, labels, [&](bool withReport) {
        labels.PrintKombiLabel();
        if (!withReport) return;
        TZNReportPrintPDF pages(kombi, GetReportHead(report));
        pages.ShowBox = false;
        pages.PrintKombiReport(labels.Pdf);
    });
    labels.CloseKombiLabel();
}
