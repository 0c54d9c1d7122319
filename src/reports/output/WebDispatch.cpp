#include "reports/output/WebDispatch.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "reports/window/BaseReport.h"

void WriteEMailHTML(TBaseReportForm& report) {
    report.LAstPublishOK = false;
    ShowNochNichtImplementiert(report.miSendEMailsHTML->toolTip(), false);
}

void UploadOutput(TBaseReportForm&, TWebServer&, const TUploadFiles&, bool showDialog,
                  const std::function<void()>&) {
    if (showDialog) ShowNochNichtImplementiert(MLText("Dateien ins Internet hochladen"), false);
}
