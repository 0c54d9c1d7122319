// Common code for the commands of all outputs. A command looks like this:
//
//     static void Publish(TBaseReportForm& report) {
//         report.LastPublishOK = false;
//         RunReportOutput(report, &report.ShowPublishDialog, [&] {
//             if (!ConfirmOutput<TZNPublishForm>(report, item, show, writer)) return;
//             … // write the files; errors are thrown
//             report.LastPublishOK = true;
//         });
//     }
#pragma once

#include "framework/controls/forms/Forms.h"
#include "reports/output/ReportHead.h"

#include <functional>

class EFileError;
class TBaseDlgForm;
class TBaseReportForm;
class TZNGraphicButton;

// Works with and without an open competition.
TReportHead GetReportHead(const TBaseReportForm& report);

// Runs the output and catches all exceptions. Returns false if the output fails or is aborted. A
// failure is shown in a box, or in the status line if the report is automatic; a silent abort isn't
// shown.
//
// An automatic report shows the output's dialog only the first time, so *showDialog is set to false
// afterwards. Pass nullptr for e-mails.
bool RunReportOutput(TBaseReportForm& report, bool* showDialog,
                     const std::function<void()>& output);

// Shows the dialog with the picture of the menu item, and returns whether the user has confirmed
// it. Returns true without a dialog if `show` is false.
bool ConfirmOutput(TBaseDlgForm& dialog, const TZNGraphicButton* item, bool show);

// Does the same, but creates the dialog from the arguments, and only if it is shown. An automatic
// report calls this every few seconds.
template <class Dialog, class... Args>
bool ConfirmOutput(QWidget& report, const TZNGraphicButton* item, bool show, Args&&... args) {
    if (!show) return true;
    const TFormPtr dialog(CreateForm<Dialog>(&report, std::forward<Args>(args)...));
    return ConfirmOutput(*dialog.get(), item, true);
}

// Shows a failure in the same way as RunReportOutput. The text must be translated.
void ShowOutputFehler(TBaseReportForm& report, const QString& text);
QString FailureText(const EFileError& error); // translated, with the name of the file
