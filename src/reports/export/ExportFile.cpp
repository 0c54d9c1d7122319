#include "reports/export/ExportFile.h"

#include "framework/basics/TextWriter.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "reports/window/BaseReport.h"

#include <QScopeGuard>

namespace {

// The data model leaves places and split times to the window: see QVExportXMLV3.h. What the window
// hasn't filled in is no valid XML.
void RemovePlaceholders(QString& xml) {
    static const QRegularExpression placeholder(
        R"(<((?:LegPosition|OverallResult)\d*|ResultPosition)>)"
        R"(\${5}</\1>(?:\r\n)?)"
        R"(|<SplitTime %%%% /SplitTime><\d*>(?:\r\n)?)");
    xml.replace(placeholder, QString());
}

void WriteCSV(TBaseReportForm& report, TWartebox& box, TTextWriter& file) {
    file.WriteLine(report.GetCSVHeader());
    // A copy: the box lets events through, and a log window may get new lines by them.
    for (const TReportZeile& zeile : std::vector(report.ReportWriter.ZeilenListe)) {
        if (zeile.zTyp != report.rpt_ztExport || zeile.IdNr < 0) continue;
        box.StepStatus(true);
        file.WriteLine(report.GetCSVRecord(zeile.IdNr));
    }
}

void WriteXML(TBaseReportForm& report, TWartebox& box, TTextWriter& file) {
    if (report.xmlListenTyp.isEmpty()) {
        throw EError(MLText("XML Document type nicht definiert").toStdString());
    }
    // Another window's timer may export in the middle of this one, which then goes on with its own.
    const QScopedValueRollback listenTyp(AppCfg().XMLListenTyp, report.xmlListenTyp);
    report.WriteXMLBody(box, file);
    RemovePlaceholders(file.Text);
}

} // namespace

void WriteReportExport(TBaseReportForm& report) {
    const TZNReportWriter& writer = report.ReportWriter;
    const bool xml = IsXML(writer.ExportTyp);
    report.LastExportDateiName = writer.GetExportDateiname();
    TTextWriter file(report.LastExportDateiName,
                     xml ? MarkupEncoding(writer.XMLExportUtf8) : teAnsi);

    const TFormPtr box(
        CreateForm<TWartebox>(&report, report.FormCaption, "Anzahl uebertragene Saetze:"));
    box->InitBar(1, writer.CountzTypRecords(report.rpt_ztExport));
    box->Show();
    {
        const auto close = qScopeGuard([&] { Guarded([&] { report.CloseTables(); }); });
        report.OpenBuiltTables();
        (xml ? WriteXML : WriteCSV)(report, *box.get(), file);
    }
    file.Save();
}
