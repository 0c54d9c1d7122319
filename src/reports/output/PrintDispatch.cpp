#include "reports/output/PrintDispatch.h"

#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/devices/Printers.h"
#include "platform/files/Files.h"
#include "reports/labels/KombiLabels.h"
#include "reports/labels/ZNLabelPrintDlg.h"
#include "reports/labels/ZNLabelPrintPDF.h"
#include "reports/labels/ZNLabelPrintPdfDlg.h"
#include "reports/labels/ZNLabelPrintout.h"
#include "reports/output/OutputRun.h"
#include "reports/output/WebDispatch.h"
#include "reports/print/ZNPrintDlg.h"
#include "reports/print/ZNPrintPdfDlg.h"
#include "reports/print/ZNReportPrint.h"
#include "reports/print/ZNReportPrintPDF.h"
#include "reports/window/BaseReport.h"

namespace {

template <class Dialog, class Layout>
bool ConfirmEMail(TBaseReportForm& report, Layout& layout, const TZNMenuItem* item) {
    const TFormPtr dialog(CreateForm<Dialog>(&report, layout));
    dialog->PrepareForEMail();
    return ConfirmOutput(*dialog.get(), item, true);
}

// Automatic reports show boxes only in the first run: later, perhaps nobody is there to answer.
bool IsAutoReportWithoutDialog(const TBaseReportForm& report, bool wasDialogShown) {
    return report.IsAutoReport && !wasDialogShown;
}

void UploadPdfIfChosen(TBaseReportForm& report, TReportLayouts& layout, bool showDialog) {
    if (!layout.PdfToWeb) return;
    UploadOutput(report, layout.PdfHost, layout.UploadFiles, showDialog,
                 [&] { layout.SavePdfSettings(); });
}

// --- Reports ---

template <class Output>
void WritePages(TBaseReportForm& report, bool wasDialogShown) {
    Output output(report.ReportWriter, GetReportHead(report));
    output.DoPrintHeader = report.PrintDoPrintHeader;
    output.ShowBox = !IsAutoReportWithoutDialog(report, wasDialogShown);
    output.Print();
}

void Print(TBaseReportForm& report) {
    TZNReportWriter& writer = report.ReportWriter;
    const bool show = report.ShowPrintDialog;
    report.LastDruckerOK = false;
    RunReportOutput(report, &report.ShowPrintDialog, [&] {
        if (!ConfirmOutput<TZNPrintDlgForm>(report, report.miDrucker, show, writer)) return;
        writer.SavePrinterSettings();
        WritePages<TZNReportPrint>(report, show);
        report.LastDruckerOK = true;
    });
}

void WritePdf(TBaseReportForm& report, bool wasDialogShown) {
    report.ReportWriter.SavePdfSettings();
    WritePages<TZNReportPrintPDF>(report, wasDialogShown);
    report.LastPdfOK = true;
}

void RunPdfOutput(TBaseReportForm& report) {
    TZNReportWriter& writer = report.ReportWriter;
    const bool show = report.ShowPdfDialog;
    report.LastPdfOK = false;
    RunReportOutput(report, &report.ShowPdfDialog, [&] {
        if (!ConfirmOutput<TZNPrintPdfForm>(report, report.miPdf, show, writer)) return;
        WritePdf(report, show);
        UploadPdfIfChosen(report, writer, show);
    });
}

// --- Labels ---

// Throws if the user's choices couldn't be saved, since the output reads them from the file.
void ThrowIfChoicesNotSaved(bool saved, const TZNLabelLayout& layout, bool wasDialogShown) {
    if (saved || !wasDialogShown) return;
    throw EFileError("Datei konnte nicht gespeichert werden", layout.GetLayoutFileName());
}

template <class Output>
void WriteLabels(TBaseReportForm& report, Output& labels, bool wasDialogShown) {
    const TWaitCursor wait;
    labels.ShowBox = wasDialogShown;
    labels.KeepQuiet = IsAutoReportWithoutDialog(report, wasDialogShown);
    const QScopedValueRollback<ILabelPrint*> running(report.LabelPrintout, &labels);
    const auto close = qScopeGuard([&] { Guarded([&] { report.CloseTables(); }); });
    report.OpenTablesForOutput();
    if (report.IsKombiLabel) return PrintLabelsWithReports(report, labels);
    report.WriteLabels();
    labels.Print();
}

void RunLabelOutput(TBaseReportForm& report) {
    TZNLabelLayout& layout = report.LabelLayout;
    const bool show = report.ShowLabelPrintDialog;
    const QScopedValueRollback doing(report.IsDoingLabels, true);
    report.LastLabelOK = false;
    RunReportOutput(report, &report.ShowLabelPrintDialog, [&] {
        if (!ConfirmOutput<TZNLabelPrintDlgForm>(report, report.miLabel, show, layout)) return;
        ThrowIfChoicesNotSaved(layout.SavePrinterSettings(), layout, show);
        TZNLabelPrintout labels(report.ReportWriter.ListTitel, layout);
        WriteLabels(report, labels, show);
        report.LastLabelOK = true;
    });
}

void WriteLabelsPdf(TBaseReportForm& report, bool wasDialogShown, bool isSendEMail) {
    TZNLabelLayout& layout = report.LabelLayout;
    layout.UploadFiles.clear();
    ThrowIfChoicesNotSaved(layout.SavePdfSettings(), layout, wasDialogShown);
    TZNLabelPrintPDF labels(report.ReportWriter.ListTitel, layout);
    labels.IsSendEMail = isSendEMail;
    WriteLabels(report, labels, wasDialogShown);
    report.LastLabelPdfOK = true;
}

void RunLabelPdfOutput(TBaseReportForm& report) {
    TZNLabelLayout& layout = report.LabelLayout;
    const bool show = report.ShowLabelPdfDialog;
    const QScopedValueRollback doing(report.IsDoingLabels, true);
    report.LastLabelPdfOK = false;
    RunReportOutput(report, &report.ShowLabelPdfDialog, [&] {
        if (!ConfirmOutput<TZNLabelPrintPdfForm>(report, report.miLabelPdf, show, layout)) return;
        WriteLabelsPdf(report, show, false);
        UploadPdfIfChosen(report, layout, show);
    });
}

// --- E-mails: one file for each group, and no upload ---

void WriteEMailPdfIfConfirmed(TBaseReportForm& report) {
    TZNReportWriter& writer = report.ReportWriter;
    report.LastPdfOK = false;
    if (!ConfirmEMail<TZNPrintPdfForm>(report, writer, report.miSendEMailsPDF)) return;
    writer.SavePdfSettings();
    const QScopedValueRollback separatePages(writer.PdfSeitenTrennen, true);
    const QScopedValueRollback separateFiles(writer.PdfDateienTrennen, true);
    WritePages<TZNReportPrintPDF>(report, true);
    report.LastPdfOK = true;
}

void WriteEMailPdfOfLabelsIfConfirmed(TBaseReportForm& report) {
    report.LastLabelPdfOK = false;
    if (!ConfirmEMail<TZNLabelPrintPdfForm>(report, report.LabelLayout,
                                            report.miSendEMailsLabelsPDF)) {
        return;
    }
    WriteLabelsPdf(report, true, true);
}

void SendEMails(TBaseReportForm& report) {
    RunReportOutput(report, nullptr, [&] {
        switch (report.EMailTyp) {
        case emHTML:
            return WriteEMailHTMLIfConfirmed(report);
        case emPDF:
            return WriteEMailPdfIfConfirmed(report);
        case emLabelPDF:
            return WriteEMailPdfOfLabelsIfConfirmed(report);
        }
        ShowFehler(&report, "Interner Fehler");
    });
}

} // namespace

void InstallPrintOutputs() {
    SetPdfFileChooser(ChoosePrintFile);
    SetReportOutput(roPrint, Print);
    SetReportOutput(roPdf, RunPdfOutput);
    SetReportOutput(roLabels, RunLabelOutput);
    SetReportOutput(roKombiLabels, RunLabelOutput);
    SetReportOutput(roLabelsPdf, RunLabelPdfOutput);
    SetReportOutput(roKombiLabelsPdf, RunLabelPdfOutput);
    SetReportOutput(roSendEMails, SendEMails);
}
