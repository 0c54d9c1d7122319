#include "reports/publish/ZNReportHTMLWriter.h"

#include "data/export/FeldIds.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/XMLAllg.h"
#include "framework/basics/ZNML.h"
#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "reports/model/Rounded.h"
#include "reports/publish/PublishedFields.h"

#include <QUrl>

#include <algorithm>

namespace {

const char RobotsLine[] = R"(<meta name="robots" content="noindex,nofollow">)";
constexpr double PageFontSize = 10; // points; the font size of the style sheet

// Fields whose texts contain blanks but must stay on one line.
constexpr int NoBreakFelder[] = {Feld::Text,    Feld::Name,   Feld::Verein,  Feld::KatLang,
                                 Feld::KatKurz, Feld::KatTx,  Feld::Text1,   Feld::Text2,
                                 Feld::Text3,   Feld::KatTyp, Feld::Vorname, Feld::Nachname};

bool StaysOnOneLine(const TRptLabel& column) {
    return std::ranges::count(NoBreakFelder, column.FeldId) > 0;
}

QString UrlInSameFolder(const QString& fileName) {
    return QUrl::toPercentEncoding(QFileInfo(fileName).fileName());
}

QString HtmlLink(const QString& url, const QString& html) {
    return "<a href=\"" + url + "\">" + html + "</a>";
}

// A field of a line as HTML, with its style marks converted to a style attribute.
struct TField {
    explicit TField(QString text, const QString& moreCSS = {}) {
        const QString css = (FontStyleCSS(ParseRptFontStyle(text)) + moreCSS).trimmed();
        if (!css.isEmpty()) StyleAttribute = "style=\"" + css + '"';
        HTML = XMLEscape(text);
    }
    QString HTML, StyleAttribute;
};

QString BuildMainFileName(const TZNReportWriter& report) {
    if (!report.PublishUniqueFileNames) return report.HTMLFileName;
    return PrefixFileName(report.HTMLFileName, GetDateTimeStamp());
}

QString StyleFileName(const TZNReportWriter& report, const QString& mainFileName) {
    if (!report.HTMLSeitentrennen || report.HTMLCSSinSeiten) return {};
    const QFileInfo main(mainFileName);
    return main.dir().filePath(main.completeBaseName() + ".css");
}

} // namespace

TZNReportHTMLWriter::TZNReportHTMLWriter(const TZNReportWriter& reportWriter, TReportHead head)
    : HTMLMainDateiName(BuildMainFileName(reportWriter)),
      CSSDateiName(StyleFileName(reportWriter, HTMLMainDateiName)),
      ReportWriter(reportWriter),
      Head(std::move(head)),
      DatumStr(reportWriter.GetListDatumOrNow()),
      HTMLZoomFaktor(100.0 / std::max(1, reportWriter.ZoomFaktor) * PageFontSize /
                     std::max(1, reportWriter.DefaultFont.Size)),
      HTMLBreite(static_cast<int>(reportWriter.maxZeilenBreite * HTMLZoomFaktor) + 1),
      HTMLDatei({}, MarkupEncoding(reportWriter.HTMLExportUTF8)) {
    for (int n = 0; n < std::ssize(Columns); ++n) {
        const TRptLabelListe& liste =
            n == HeaderLayout ? ReportWriter.HeaderLabelListe : ReportWriter.RptLabelListe[n];
        for (int position = 0; const int index : ShownColumnsInOrder(liste)) {
            Columns[n].push_back({index, liste[index], GetCellStyle(liste[index], n, position++)});
        }
    }
}

int TZNReportHTMLWriter::WidthOnScreen(const TColumns& columns) {
    int width = 0;
    for (const TColumn& column : columns) {
        width = std::max(width, column.Label.rgXPos + column.Label.rgBreite);
    }
    return width;
}

int TZNReportHTMLWriter::ColumnWidth(const TColumn& column) const {
    return Rounded(column.Label.rgBreite * HTMLZoomFaktor);
}

// --- Files ---

void TZNReportHTMLWriter::BeginFileAndHead(const QString& fileName) {
    HTMLDatei.FileName = fileName;
    HTMLDatei.Text.clear();
    HTMLDatei.WriteLine(R"(<!DOCTYPE HTML PUBLIC "-//W3C//DTD HTML 4.01//EN" )"
                        R"("http://www.w3.org/TR/html4/loose.dtd">)");
    HTMLDatei.WriteLine("<!-- Application: " + GetAppVersionText() + "  Time: " + DatumStr +
                        " -->");
    HTMLDatei.WriteLine("<html>");
    HTMLDatei.WriteLine("<head>");
}

void TZNReportHTMLWriter::WriteTitleAndBodyStart() {
    HTMLDatei.WriteLine();
    HTMLDatei.WriteLine(XMLTagValue("title", Head.WKStr + " - " + ReportWriter.ListTitel));
    HTMLDatei.WriteLine("</head>");
    HTMLDatei.WriteLine();
    HTMLDatei.WriteLine("<body>");
}

void TZNReportHTMLWriter::WriteStyleSheet(TTextWriter& file) const {
    for (const QString& line : StyleSheetLines()) file.WriteLine(line);
    for (const TColumns& columns : Columns) {
        for (const TColumn& column : columns) {
            if (!column.Style.Rule.isEmpty()) file.WriteLine(column.Style.Rule);
        }
    }
    for (const QString& line : PhoneStyleLines(HTMLBreite)) file.WriteLine(line);
}

void TZNReportHTMLWriter::WriteCSSDatei() const {
    TTextWriter file(CSSDateiName, HTMLDatei.Encoding);
    WriteStyleSheet(file);
    file.Save();
}

void TZNReportHTMLWriter::PrintDateiAnfang(const QString& fileName) {
    BeginFileAndHead(fileName);
    HTMLDatei.WriteLine(R"(<meta http-equiv="content-type" content="text/html; charset=)" +
                        GetXMLEncoding(ReportWriter.HTMLExportUTF8) + "\">");
    HTMLDatei.WriteLine(RobotsLine);
    HTMLDatei.WriteLine(R"(<meta name="viewport" content="width=device-width">)");
    HTMLDatei.WriteLine();
    if (CSSDateiName.isEmpty()) {
        HTMLDatei.WriteLine(R"(<style type="text/css">)");
        WriteStyleSheet(HTMLDatei);
        HTMLDatei.WriteLine("</style>");
    } else {
        HTMLDatei.WriteLine(R"(<link rel="stylesheet" type="text/css" href=")" +
                            UrlInSameFolder(CSSDateiName) + "\">");
    }
    WriteTitleAndBodyStart();
    WriteReportTop();
}

void TZNReportHTMLWriter::WriteReportTop() {
    const auto row = [this](const QString& left, const QString& right, const QString& attributes) {
        WriteRowStart();
        WriteCell(XMLEscape(left), {}, {}, true);
        WriteCell(XMLEscape(right), "rb", attributes, true);
        WriteRowEnd();
    };
    HTMLDatei.WriteLine("<div id=reporttop>");
    HTMLDatei.WriteLine(
        QString(R"(<table width=%1px style="table-layout:auto;">)").arg(HTMLBreite));
    row(Head.WKStr, DatumStr, {});
    if (Head.PrintExtraLine2) row(Head.L2LeftStr, Head.L2RightStr, {});
    row(ReportWriter.ListTitel, MLText("erzeugt von") + ' ' + MLText(FullProgramName()),
        R"(style="font-weight:normal; font-size: 7pt;")");
    HTMLDatei.WriteLine("</table>");
    PrintLine();
    HTMLDatei.WriteLine("</div>");
    PrintBlankLine();
    HTMLDatei.WriteLine();
}

void TZNReportHTMLWriter::PrintDateiEnde() {
    HTMLDatei.WriteLine("</body>");
    HTMLDatei.WriteLine("</html>");
    HTMLDatei.Save();
}

void TZNReportHTMLWriter::PrintAutoLink(const QString& target) {
    BeginFileAndHead(HTMLMainDateiName);
    HTMLDatei.WriteLine(RobotsLine);
    HTMLDatei.WriteLine(R"(<meta http-equiv="refresh" content="0; URL=)" + UrlInSameFolder(target) +
                        "\">");
    WriteTitleAndBodyStart();
    PrintDateiEnde();
}

// --- Rows and cells ---

void TZNReportHTMLWriter::WriteRowStart(const char* id) {
    HTMLDatei.Write(id ? QString("<tr id=%1>").arg(id) : "<tr>");
}

void TZNReportHTMLWriter::WriteRowEnd() {
    HTMLDatei.WriteLine("</tr>");
}

const char* TZNReportHTMLWriter::NextRowColorId() {
    return ++tblAnz % 2 == 0 && ReportWriter.HTMLColorEven ? "ev" : nullptr;
}

// Omits the end tag, which HTML doesn't need, to keep long lists small.
void TZNReportHTMLWriter::WriteCell(const QString& html, const QString& id,
                                    const QString& attributes, bool nobr) {
    HTMLDatei.Write("<td");
    if (!id.isEmpty()) HTMLDatei.Write(" id=" + id);
    if (!attributes.isEmpty()) HTMLDatei.Write(' ' + attributes.trimmed());
    HTMLDatei.Write(nobr ? "><nobr>" + html + "</nobr>" : '>' + html);
}

void TZNReportHTMLWriter::WriteCaption(const TColumn& column, const QString& caption,
                                       const QString& attributes) {
    const QString id = AlignmentId(column.Label.Format);
    HTMLDatei.Write("<th");
    if (!id.isEmpty()) HTMLDatei.Write(" id=" + id);
    if (!attributes.isEmpty()) HTMLDatei.Write(' ' + attributes);
    HTMLDatei.Write('>' + XMLEscape(caption) + "</th>");
}

// --- Outside of tables ---

void TZNReportHTMLWriter::PrintHeader(const QString& zeile) {
    HTMLDatei.WriteLine(QString("<table width=%1px>").arg(HTMLBreite));
    HTMLDatei.WriteLine("<tbody>");
    WriteRowStart();
    if (!zeile.isEmpty()) {
        const QStringList fields = zeile.split('\t');
        for (const TColumn& column : Columns[HeaderLayout]) {
            const TField field(fields.value(column.Index));
            WriteCell(field.HTML, column.Style.Id,
                      QString("width=%1px ").arg(ColumnWidth(column)) + field.StyleAttribute,
                      StaysOnOneLine(column.Label));
        }
    }
    HTMLDatei.WriteLine(R"(<td id="header" ></td>)");
    WriteRowEnd();
    PrintTableEnd();
}

void TZNReportHTMLWriter::PrintLog(const QString& zeile) {
    const TField field(zeile);
    HTMLDatei.Write("<table><tr>");
    WriteCell(field.HTML, {}, field.StyleAttribute, true);
    HTMLDatei.WriteLine("</tr></table>");
}

void TZNReportHTMLWriter::PrintBlankLine() {
    HTMLDatei.WriteLine("<table id=ln><tr><td>&nbsp</td></tr></table>");
}

void TZNReportHTMLWriter::PrintLine() {
    HTMLDatei.WriteLine("<hr>");
}

void TZNReportHTMLWriter::PrintAnchor(const QString& key) {
    HTMLDatei.WriteLine(XMLTagAttr("a", "id", key) + "</a>");
}

// --- Links ---

void TZNReportHTMLWriter::PrintBackLink() {
    if (ReportWriter.HTMLCSSinSeiten) return; // the page is e-mailed without the main page
    HTMLDatei.WriteLine(QString(R"(<table width=%1px style="font-weight:bold;">)")
                            .arg(WidthOnScreen(Columns[HeaderLayout])));
    WriteRowStart();
    WriteCell(
        HtmlLink(UrlInSameFolder(HTMLMainDateiName), XMLEscape(MLText("Zurueck zur Hauptseite"))),
        {}, {}, true);
    WriteRowEnd();
    HTMLDatei.WriteLine("</table>");
    PrintBlankLine();
}

void TZNReportHTMLWriter::PrintLinkLeiste(bool fileLinks, const QString& caption,
                                          const std::vector<THTMLLink>& links) {
    HTMLDatei.WriteLine(R"(<div id="navigation"><span id=navcaption>)" + XMLEscape(caption) +
                        R"(</span><table style="table-layout:auto;">)");
    for (const THTMLLink& link : links) {
        const QString url = fileLinks ? UrlInSameFolder(link.Target) : '#' + XMLEscape(link.Target);
        HTMLDatei.WriteLine("<tr><td>" + HtmlLink(url, XMLEscape(link.Caption)) + "</td></tr>");
    }
    HTMLDatei.WriteLine("</table></div>");
}

void TZNReportHTMLWriter::PrintLinkTable(const std::vector<THTMLLink>& links) {
    const TColumns& columns = Columns[HeaderLayout];
    HTMLDatei.WriteLine(
        QString(R"(<table width=%1px style="margin-left: 40px; font-weight:bold;">)")
            .arg(WidthOnScreen(columns)));
    for (const TColumn& column : columns) {
        HTMLDatei.WriteLine(QString("<col width=%1px>").arg(column.Label.rgBreite));
    }
    HTMLDatei.WriteLine("<thead>");
    WriteRowStart();
    for (const TColumn& column : columns) {
        WriteCaption(column, MLText(column.Label.Caption),
                     R"(style="font-weight:bold; font-style: italic")");
    }
    WriteRowEnd();
    HTMLDatei.WriteLine("</thead>");
    HTMLDatei.WriteLine("<tbody>");
    tblAnz = 0;
    for (const THTMLLink& link : links) PrintLinkRecord(link);
    PrintTableEnd();
}

void TZNReportHTMLWriter::PrintLinkRecord(const THTMLLink& link) {
    const QStringList fields = link.Caption.split('\t');
    WriteRowStart(NextRowColorId());
    for (const TColumn& column : Columns[HeaderLayout]) {
        const TField field(fields.value(column.Index), AlignmentCSS(column.Label.Format));
        WriteCell(field.HTML.isEmpty() ? QString()
                                       : HtmlLink(UrlInSameFolder(link.Target), field.HTML),
                  {}, field.StyleAttribute, StaysOnOneLine(column.Label));
    }
    WriteRowEnd();
}

// --- Tables of lines ---

void TZNReportHTMLWriter::PrintTableStart(int n, bool showCaptions) {
    HTMLDatei.WriteLine(QString("<table width=%1px>").arg(HTMLBreite));
    for (const TColumn& column : Columns[n]) {
        HTMLDatei.WriteLine(
            QString("<col width=%1%>").arg(100.0 * ColumnWidth(column) / HTMLBreite, 0, 'f', 2));
    }
    HTMLDatei.WriteLine("<col>"); // fills the rest of the page's width
    if (showCaptions) {
        HTMLDatei.WriteLine("<thead>");
        WriteRowStart();
        for (const TColumn& column : Columns[n]) WriteCaption(column, column.Label.Caption);
        HTMLDatei.Write("<th></th>");
        WriteRowEnd();
        HTMLDatei.WriteLine("</thead>");
    }
    HTMLDatei.WriteLine("<tbody>");
    tblAnz = 0;
}

void TZNReportHTMLWriter::PrintRecord(int n, const TReportZeile& zeile) {
    if (ReportWriter.HTMLColorEven && ReportWriter.HTMLColorZeile[n] && zeile.IdNr >= 0) {
        WriteRowStart("fix");
        tblAnz = 0;
    } else {
        WriteRowStart(NextRowColorId());
    }
    const QStringList fields = zeile.Zeilentext.split('\t');
    const TColumns& columns = Columns[n];
    const auto isEmpty = [&](const TColumn& column) {
        return TrimField(fields.value(column.Index)).isEmpty();
    };
    for (auto column = columns.begin(); column != columns.end();) {
        const TField field(fields.value(column->Index));
        auto next = column + 1;
        // A long text may extend into the empty columns after it.
        if (column->Label.Format == pmLeft && !isEmpty(*column))
            next = std::find_if_not(next, columns.end(), isEmpty);
        QString attributes = field.StyleAttribute;
        if (next - column > 1) attributes += QString(" colspan=%1").arg(next - column);
        WriteCell(field.HTML, column->Style.Id, attributes, StaysOnOneLine(column->Label));
        column = next;
    }
    WriteRowEnd();
}

void TZNReportHTMLWriter::PrintBlankRecord(int n) {
    WriteRowStart();
    WriteCell("&nbsp", Columns[n].empty() ? QString() : Columns[n].front().Style.Id, {}, true);
    WriteRowEnd();
}

void TZNReportHTMLWriter::PrintTableEnd() {
    HTMLDatei.WriteLine("</tbody>");
    HTMLDatei.WriteLine("</table>");
}
