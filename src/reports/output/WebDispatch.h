// The commands of report windows whose files are meant for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

void InstallWebOutputs(); // "Publizieren" and "Exportieren"; at program start

// E-mailing as HTML: one page for each group. Sets LastPublishOK when they are written.
void WriteEMailHTML(TBaseReportForm& report);

// Asks for the server unless the dialog isn't to be shown, has it stored by `save`, and uploads. An
// automatic report waits for that only the first time.
// For use inside RunReportOutput, which tells what it raises.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& save);
