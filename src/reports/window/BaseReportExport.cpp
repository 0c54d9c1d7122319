#include "data/competition/QVWKDaten.h"
#include "framework/basics/TextWriter.h"
#include "framework/basics/XMLAllg.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "reports/window/BaseReport.h"

void TBaseReportForm::DefineCSVExport(std::function<QString()> header, TExportText record) {
    csvHeader_ = std::move(header);
    csvRecord_ = std::move(record);
}

void TBaseReportForm::DefineXMLExport(const QString& listenTyp, TExportText record,
                                      const QString& groupTag, TExportText group) {
    ReportWriter.AllowXML = ReportWriter.AllowXML3 = true;
    xmlListenTyp = listenTyp;
    xmlxtHeader = groupTag;
    xmlRecord_ = std::move(record);
    xmlGroup_ = std::move(group);
}

// --- Records ---

QString TBaseReportForm::GetCSVHeader() {
    if (!csvHeader_) throw EAbstractError("GetCSVHeader");
    return csvHeader_();
}

QString TBaseReportForm::GetCSVRecord(int idNr) {
    if (!csvRecord_) throw EAbstractError("GetCSVRecord");
    return csvRecord_(idNr);
}

QString TBaseReportForm::WriteXMLRecord(int idNr) {
    if (!xmlRecord_) throw EAbstractError("WriteXMLRecord");
    return xmlRecord_(idNr);
}

QString TBaseReportForm::WriteXMLGroup(int idNr) {
    if (!xmlGroup_) throw EAbstractError("WriteXMLGroup");
    return xmlGroup_(idNr);
}

// --- The document ---

void TBaseReportForm::WriteXMLHeader(TTextWriter& file) {
    const bool utf8 = ReportWriter.XMLExportUtf8;
    if (ReportWriter.ExportTyp != TExportTyp::XML3) {
        return file.WriteLine(XMLPrologIOF2(xmlListenTyp, utf8));
    }
    file.WriteLine(XMLPrologIOF3(xmlListenTyp, utf8, GetAppVersionText()));
    if (xml3IncludeEvent && AktWK()) file.Write(AktWK()->LoadExportXMLV3WK());
}

void TBaseReportForm::WriteXMLBody(TWartebox& box, TTextWriter& file) {
    InitXMLExport();
    WriteXMLHeader(file);
    bool inGroup = false;
    // Copies the lines: a log window may append some while the progress box processes events.
    for (const TReportZeile& zeile : std::vector(ReportWriter.ZeilenListe)) {
        if (zeile.zTyp == ztHeader) {
            if (xmlxtHeader.isEmpty()) continue;
            if (std::exchange(inGroup, true)) file.WriteLine(XMLEndTag(xmlxtHeader));
            file.WriteLine(XMLStartTag(xmlxtHeader));
            file.WriteLine(WriteXMLGroup(zeile.IdNr));
        } else if (zeile.zTyp == rpt_ztExport && zeile.IdNr >= 0) {
            box.StepStatus(true);
            const QString record = WriteXMLRecord(zeile.IdNr);
            if (!record.isEmpty()) file.WriteLine(record);
        }
    }
    if (inGroup) file.WriteLine(XMLEndTag(xmlxtHeader));
    WriteXMLFooter(file);
}

void TBaseReportForm::WriteXMLFooter(TTextWriter& file) {
    file.WriteLine(XMLRootEndTag(xmlListenTyp));
}
