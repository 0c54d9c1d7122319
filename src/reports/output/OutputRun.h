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

TReportHead GetReportHead(const TBaseReportForm& report);

// Returns false if the output fails or is aborted. Shows errors in a box, or in the status line of
// an automatic report.
//
// For an automatic report, sets *showDialogNextTime to false: the output's dialog is shown only
// once. The pointer may be null.
bool RunReportOutput(TBaseReportForm& report, bool* showDialogNextTime,
                     const std::function<void()>& output);

// Returns whether the user has confirmed the dialog. If `showDialog` is false, returns true.
bool ConfirmOutput(TBaseDlgForm& dialog, const TZNGraphicButton* item, bool showDialog);

// Creates the dialog only if it is shown, because automatic reports call this every few seconds.
template <class Dialog, class... Args>
bool ConfirmOutput(QWidget& report, const TZNGraphicButton* item, bool showDialog, Args&&... args) {
    if (!showDialog) return true;
    const TFormPtr dialog(CreateForm<Dialog>(&report, std::forward<Args>(args)...));
    return ConfirmOutput(*dialog.get(), item, true);
}

// Shows an error in a box, or in the status line of an automatic report. `text` must be translated.
void ShowOutputFehler(TBaseReportForm& report, const QString& text);
QString FailureText(const EFileError& error); // translated, with the name of the file
