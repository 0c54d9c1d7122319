// The commands of report windows that write files for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

void InstallPublishAndExportOutputs(); // "Publizieren" and "Exportieren"; at program start

// If the user confirms the publishing dialog, writes an HTML page to e-mail for each group, and
// sets LastPublishOK.
void WriteEMailHTMLIfConfirmed(TBaseReportForm& report);

// If `showDialog` is set, first asks for the server and calls saveSettings to store it. Otherwise
// an automatic report uploads in the background. Call it inside RunReportOutput, which shows
// errors.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& saveSettings);
