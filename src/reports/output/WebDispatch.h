// The commands of report windows that write files for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

void InstallWebOutputs(); // "Publizieren" and "Exportieren"; at program start

// Writes an HTML page for each group, to be e-mailed. Sets LastPublishOK on success.
void WriteEMailHTMLIfConfirmed(TBaseReportForm& report);

// If showDialog is set, first asks the user for the server, and calls saveSettings to store it. An
// automatic report uploads in the background, except the first time. Call it inside
// RunReportOutput, which shows the errors.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& saveSettings);
