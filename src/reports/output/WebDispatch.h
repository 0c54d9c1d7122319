// The commands of report windows that write files for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

void InstallPublishAndExportOutputs(); // "Publizieren" and "Exportieren"; at program start

// Shows a dialog. If the user confirms it, writes an HTML page to e-mail for each group of the
// report, and sets LastPublishOK.
void WriteEMailHTMLIfConfirmed(TBaseReportForm& report);

// Uploads the files. If `showDialog` is set, first asks for the server and calls saveSettings.
// Without the dialog, automatic reports upload in the background. Call UploadOutput inside
// RunReportOutput, which shows errors.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& saveSettings);
