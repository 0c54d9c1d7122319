#include "reports/output/OutputRun.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/BaseDlg.h"
#include "platform/files/Files.h"
#include "reports/window/BaseReport.h"

namespace {

// stf_Hint stores the last failure text in this property, even if it shows another text by now.
const char FailureProperty[] = "OutputFailure";

// Removes the failure from the status line, unless another text has replaced it.
void ClearFailureText(TBaseReportForm& report) {
    const QString failure = report.stf_Hint->property(FailureProperty).toString();
    if (!failure.isEmpty() && report.stf_Hint->Caption() == failure)
        report.stf_Hint->SetCaption({});
}

} // namespace

QString FailureText(const EFileError& error) {
    if (error.Text.isEmpty()) return error.what();
    const QString text = MLText(error.Text) + ":\n" + ToSystemPath(error.FileName);
    return error.Reason.isEmpty() ? text : text + "\n(" + error.Reason + ')';
}

TReportHead GetReportHead(const TBaseReportForm& report) {
    const TQVWKDaten* wk = AktWK();
    if (!wk) return {.WKStr = report.WKTitel};
    return {report.WKTitel, wk->RptZus1, wk->RptZus2, wk->RptPrintExtraLine};
}

void ShowOutputFehler(TBaseReportForm& report, const QString& text) {
    const TWaitCursor usual(false);
    if (!report.IsAutoReport) return ShowFehler(&report, text);
    const QString line = text.simplified();
    if (IsUnattended()) FailOutcome(line);
    report.stf_Hint->SetCaption(line);
    report.stf_Hint->setProperty(FailureProperty, line);
    report.stf_Hint->updateGeometry();
    report.stf_Hint->show();
    report.ReportStatusLine->show();
}

bool RunReportOutput(TBaseReportForm& report, bool* showDialogNextTime,
                     const std::function<void()>& output) {
    ClearFailureText(report);
    bool done = false;
    QString failure;
    try {
        output();
        done = true;
    } catch (const EAbort&) {
    } catch (const EFileError& error) {
        failure = FailureText(error);
    } catch (const EAbstractError& error) {
        qWarning() << report.objectName() << error.what();
        failure = MLText("Interner Fehler: Abstrakte Methode");
    } catch (...) {
        failure = ErrorText(std::current_exception());
    }
    if (showDialogNextTime && report.IsAutoReport) *showDialogNextTime = false;
    if (!failure.isEmpty()) ShowOutputFehler(report, failure);
    return done;
}

bool ConfirmOutput(TBaseDlgForm& dialog, const TZNGraphicButton* item, bool showDialog) {
    if (!showDialog) return true;
    CopyFormIcon(item, &dialog);
    return dialog.ShowModal() == mrOk;
}
