// The commands of report windows whose files are meant for the web.
#pragma once

#include <functional>

class TBaseReportForm;
class TUploadFiles;
struct TWebServer;

// E-mailing as HTML: one page for each group. Sets LAstPublishOK when they are written.
void WriteEMailHTML(TBaseReportForm& report);

// Asks for the server unless the dialog isn't to be shown, has it stored by `save`, and uploads.
// Tells its failures itself.
void UploadOutput(TBaseReportForm& report, TWebServer& host, const TUploadFiles& files,
                  bool showDialog, const std::function<void()>& save);
