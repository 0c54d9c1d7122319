#include "services/upload/UploadList.h"

#include "reports/window/WithoutLabels.h"
#include "services/link/EventPanel.h"

#include <QScopeGuard>

namespace {

struct TKindTexts {
    const char* Title;
    const char* Hint; // "%1" is the service
};
constexpr TKindTexts KindTexts[]{
    {"Startliste hochladen", "Startliste zu %1 hochladen"},
    {"Ergebnis hochladen", "Ergebnis zu %1 hochladen"},
    {"Live-Ergebnisse hochladen", "Funkstempel zu %1 hochladen"},
    {"Funkposten hochladen", "Definitionen der Funkposten zu %1 hochladen"},
};

} // namespace

QString UploadTitle(TUploadKind kind) {
    return KindTexts[kind].Title;
}

void SetUpAsUpload(TBaseReportForm& list, TServiceLink& link, TUploadKind kind) {
    ShowEventPanel(list, link);
    HideLabels(list);
    list.miPublish->hide();
    list.miExport->show();
    list.miExport->setText("Hochladen");
    list.miExport->setToolTip(MLText(KindTexts[kind].Hint).arg(link.Service.Name));
}

QString WriteUploadFile(TBaseReportForm& list, const TServiceLink& link) {
    const QString fileName = link.CreateFileInLogVerz("_Up.xml");
    auto remove = qScopeGuard([&] { QFile::remove(fileName); });
    // The printed list uses the same export settings, so they are restored afterwards.
    TZNReportWriter& report = list.ReportWriter;
    const QScopedValueRollback typ(report.ExportTyp, TExportTyp::XML3);
    const QScopedValueRollback name(report.XMLFilename, fileName);
    const QScopedValueRollback unique(report.ExportUniqueFileNames, false);
    const QScopedValueRollback utf8(report.XMLExportUtf8, true);
    list.WriteExportFile();
    remove.dismiss();
    return fileName;
}
