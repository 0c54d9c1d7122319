// The commands of report windows that other modules implement: outputs and layout editors. Each
// module registers its functions at program start:
//
//     SetReportOutput(roPrint, [](TBaseReportForm& report) { … });
//
// The window is disabled while the function runs.
#pragma once

#include <functional>

class TBaseReportForm;

enum TReportOutput {
    roPrint,
    roPdf,
    roPublish, // HTML, text
    roLabels,
    roLabelsPdf,
    roKombiLabels, // each label with a small report
    roKombiLabelsPdf,
    roExport,     // after the export dialog
    roExportFile, // writes the file without a dialog
    roSendEMails, // one file for each club, in the format of EMailTyp
    roEditLayout, // the layout of the lines
    roEditLabelLayout,
};

using TReportOutputHandler = std::function<void(TBaseReportForm& report)>;
void SetReportOutput(TReportOutput output, TReportOutputHandler run);
// Returns an empty function if none is registered.
const TReportOutputHandler& GetReportOutput(TReportOutput output);
