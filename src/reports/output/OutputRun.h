// What the commands of all outputs share:
//
//     static void Publish(TBaseReportForm& report) {
//         report.LastPublishOK = false;
//         RunReportOutput(report, &report.ShowPublishDialog, [&] {
//             if (!ConfirmOutput<TZNPublishForm>(report, item, show, writer)) return;
//             … write, raising what goes wrong …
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

TReportHead GetReportHead(const TBaseReportForm& report); // with or without an open competition

// Runs the output and never raises. A silent abort stays silent; any other failure is told, in an
// automatic report in the status line instead of a box. False after both. An automatic report asks
// only once, so its flag for the dialog is cleared afterwards; e-mailing gives none.
bool RunReportOutput(TBaseReportForm& report, bool* showDialog,
                     const std::function<void()>& output);

// Shows the dialog with the picture of the menu item. One that isn't to be shown counts as agreed.
bool ConfirmOutput(TBaseDlgForm& dialog, const TZNGraphicButton* item, bool show);

// Makes the dialog from the arguments too, but only to show it: an automatic report comes by every
// few seconds.
template <class Dialog, class... Args>
bool ConfirmOutput(QWidget& report, const TZNGraphicButton* item, bool show, Args&&... args) {
    if (!show) return true;
    const TFormPtr dialog(CreateForm<Dialog>(&report, std::forward<Args>(args)...));
    return ConfirmOutput(*dialog.get(), item, true);
}

// The way in which RunReportOutput tells a failure. The text is shown as it is.
void ShowOutputFehler(TBaseReportForm& report, const QString& text);
QString FailureText(const EFileError& error); // translated, with the name of the file
