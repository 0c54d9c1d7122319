#include "reports/output/WebDispatch.h"

#include "base/Abort.h"
#include "reports/export/ExportDll.h"
#include "reports/export/ExportFile.h"
#include "reports/export/ZNExportDlg.h"
#include "reports/output/OutputRun.h"
#include "reports/publish/ZNPublishDlg.h"
#include "reports/publish/ZNReportHTML.h"
#include "reports/publish/ZNReportTxt.h"
#include "reports/upload/BackgroundUploads.h"
#include "reports/upload/ZNWebServerDefDlg.h"
#include "reports/upload/ZNWebUploadBox.h"
#include "reports/window/BaseReport.h"

namespace {

void RunPublishOutput(TBaseReportForm& report) {
    TZNReportWriter& writer = report.ReportWriter;
    const bool show = report.ShowPublishDialog;
    report.LastPublishOK = false;
    RunReportOutput(report, &report.ShowPublishDialog, [&] {
        if (!ConfirmOutput<TZNPublishForm>(report, report.miPublish, show, writer)) Abort();
        if (writer.PublishTyp == TPublishTyp::TXT) {
            TZNReportTxt(writer, GetReportHead(report)).Print();
        } else {
            TZNReportHTML(writer, GetReportHead(report)).Print();
        }
        report.LastPublishOK = true;
        const auto save = [&] { writer.SavePublishSettings(); };
        save();
        if (writer.PublishToWeb)
            UploadOutput(report, writer.PublishHost, writer.UploadFiles, show, save);
    });
}

void RunExportOutput(TBaseReportForm& report) {
    TZNReportWriter& writer = report.ReportWriter;
    const bool show = report.ShowExportDialog;
    report.LastExportOK = false;
    RunReportOutput(report, &report.ShowExportDialog, [&] {
        if (!ConfirmOutput<TZNExportForm>(report, report.miExport, show, writer)) Abort();
        writer.UploadFiles.clear();
        report.WriteExportFile();
        report.LastExportOK = true;
        writer.UploadFiles.Add(report.LastExportDateiName);
        const auto save = [&] { writer.SaveExportSettings(); };
        save();
        if (writer.ExportToWeb)
            UploadOutput(report, writer.ExportHost, writer.UploadFiles, show, save);
        if (writer.ExportToDLL) CallExportDll(report.LastExportDateiName);
    });
}

void ExportFileOrAbort(TBaseReportForm& report) {
    report.LastExportOK = RunReportOutput(report, nullptr, [&] { WriteReportExport(report); });
    if (!report.LastExportOK) Abort();
}

} // namespace

void InstallPublishAndExportOutputs() {
    SetReportOutput(roPublish, RunPublishOutput);
    SetReportOutput(roExport, RunExportOutput);
    SetReportOutput(roExportFile, ExportFileOrAbort);
}

void WriteEMailHTMLIfConfirmed(TBaseReportForm& report) {
    TZNReportWriter& writer = report.ReportWriter;
    report.LastPublishOK = false;
    writer.PublishTyp = TPublishTyp::HTML;
    writer.HTMLSeitentrennen = true;
    // Each page is sent alone, so it must contain the style sheet.
    const QScopedValueRollback ownStyles(writer.HTMLCSSinSeiten, true);
    RunReportOutput(report, nullptr, [&] {
        if (!ConfirmOutput<TZNPublishForm>(report, report.miSendEMailsHTML, true, writer, true))
            Abort();
        TZNReportHTML(writer, GetReportHead(report)).Print();
        report.LastPublishOK = true;
        writer.SavePublishSettings();
    });
}

void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& saveSettings) {
    const QStringList names = files.Names();
    if (names.isEmpty()) return;
    if (!ConfirmOutput<TZNWebServerDefForm>(report, nullptr, showDialog, host, names)) return;
    if (showDialog) saveSettings();
    if (!showDialog && (IsUnattended() || report.IsAutoReport)) {
        return TBackgroundUploads::EnsureFor(report).Add(host, names);
    }
    const TAttendedScope starting; // lets the upload ask the user about a missing folder
    const TFormPtr box(CreateForm<TZNWebUploadBox>(&report, host, true, names));
    box->Show();
    box->UploadAll();
}
