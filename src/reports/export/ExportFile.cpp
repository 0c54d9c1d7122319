#include "reports/export/ExportFile.h"

#include "framework/basics/TextWriter.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "reports/window/BaseReport.h"

#include <QScopeGuard>

namespace {

void WriteCSV(TBaseReportForm& report, TWartebox& box, TTextWriter& file) {
    file.WriteLine(report.GetCSVHeader());
    // Copies the lines: a log window may append some while the progress box processes events.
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
    report.WriteXMLBody(box, file);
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
        report.OpenTablesForOutput();
        (xml ? WriteXML : WriteCSV)(report, *box.get(), file);
    }
    file.Save();
}
