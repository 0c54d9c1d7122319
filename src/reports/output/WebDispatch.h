// The commands of report windows that write files for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

void InstallWebOutputs(); // "Publizieren" and "Exportieren"; at program start

// Writes one HTML page for each group, to be e-mailed. Sets LastPublishOK if all pages were
// written.
void WriteEMailHTML(TBaseReportForm& report);

// Uploads the files. If showDialog is set, first asks the user for the server and calls `save` to
// store it. An automatic report waits for the upload only the first time; later ones run in the
// background.
//
// Call it inside RunReportOutput, which shows the errors that this function throws.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& save);
