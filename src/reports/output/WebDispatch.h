// The commands of report windows that write files for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

void InstallPublishAndExportOutputs(); // "Publizieren" and "Exportieren"; at program start

// Writes an HTML page for each group of the report, to be sent by e-mail. First shows a dialog. If
// the user cancels it, writes nothing and clears LastPublishOK.
void WriteEMailHTMLIfConfirmed(TBaseReportForm& report);

// Uploads the files. If `showDialog` is set, first asks for the server and calls saveSettings.
// Without the dialog, automatic reports upload in the background. Call UploadOutput inside
// RunReportOutput, which shows errors.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& saveSettings);
