// What the menus of report windows start and other modules do: the outputs, and the editors of the
// layouts. Each module puts itself in here at program start:
//
//     SetReportOutput(roPrint, [](TBaseReportForm& report) { … });
//
// The window is disabled meanwhile. Asking for an output that nobody has put in is an internal
// error.
#pragma once

#include <functional>

class TBaseReportForm;

enum TReportOutput {
    roPrint,
    roPdf,
    roPublish, // HTML, text
    roLabels,
    roLabelsPdf,
    roKombiLabels, // labels that each come with a small report
    roKombiLabelsPdf,
    roExport,     // with the dialog
    roExportFile, // the file alone, as the settings say
    roSendEMails, // one file for each club, of the kind that EMailTyp names
    roEditLayout, // of the lines
    roEditLabelLayout,
};

using TReportOutputHandler = std::function<void(TBaseReportForm& report)>;
void SetReportOutput(TReportOutput output, TReportOutputHandler run);
// Empty while there is none.
const TReportOutputHandler& GetReportOutput(TReportOutput output);
