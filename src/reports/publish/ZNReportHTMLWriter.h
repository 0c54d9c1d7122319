// Writes the elements of a report's HTML 4.01 pages for TZNReportHTML. Escapes all texts and links.
#pragma once

#include "framework/basics/TextWriter.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/output/ReportHead.h"
#include "reports/publish/HTMLStyles.h"

// A link to a group: to its page, or to its anchor on the same page.
struct THTMLLink {
    QString Caption;
    QString Target; // file name without folder, or key of the anchor
};

class TZNReportHTMLWriter {
public:
    // First call reportWriter.CalcSizes(). The report must outlive this object.
    TZNReportHTMLWriter(const TZNReportWriter& reportWriter, TReportHead head);

    const QString HTMLMainDateiName; // starts with the time if the user has chosen that
    const QString CSSDateiName;      // empty if the pages contain the style sheet

    // --- Files. The functions that end a file also save it, and throw EFileError ---
    void PrintDateiAnfang(const QString& fileName);
    void PrintDateiEnde();
    void PrintAutoLink(const QString& target); // writes a main page that redirects to `target`
    void WriteCSSDatei() const;

    // --- Outside of tables ---
    void PrintHeader(const QString& zeile);
    void PrintLog(const QString& zeile);
    void PrintBlankLine();
    void PrintLine();
    void PrintAnchor(const QString& key);
    void PrintBackLink();
    void PrintLinkLeiste(bool fileLinks, const QString& caption,
                         const std::vector<THTMLLink>& links);
    // Writes links to all groups. The captions are the texts of their header lines.
    void PrintLinkTable(const std::vector<THTMLLink>& links);

    // --- The table of the lines of layout n ---
    void PrintTableStart(int n, bool showCaptions);
    void PrintRecord(int n, const TReportZeile& zeile);
    void PrintBlankRecord(int n);
    void PrintTableEnd();

private:
    struct TColumn {
        int Index; // index of the column's field in a line's text
        TRptLabel Label;
        TCellStyle Style;
    };
    using TColumns = std::vector<TColumn>; // the shown columns from left to right
    static constexpr int HeaderLayout = 0;

    static int WidthOnScreen(const TColumns& columns);
    int ColumnWidth(const TColumn& column) const;

    void BeginFileAndHead(const QString& fileName);
    void WriteTitleAndBodyStart();
    void WriteStyleSheet(TTextWriter& file) const;
    void WriteReportTop();
    void WriteRowStart(const char* id = nullptr);
    void WriteRowEnd();
    const char* NextRowColorId();
    void WriteCell(const QString& html, const QString& id, const QString& attributes, bool nobr);
    void WriteCaption(const TColumn& column, const QString& caption,
                      const QString& attributes = {});
    void PrintLinkRecord(const THTMLLink& link);

    const TZNReportWriter& ReportWriter;
    const TReportHead Head;
    const QString DatumStr;
    const double HTMLZoomFaktor; // from pixels of the preview to pixels of the page
    const int HTMLBreite;        // width of tables that span the whole report
    std::array<TColumns, 1 + TPerLayout<bool>::Anzahl> Columns;
    TTextWriter HTMLDatei;
    int tblAnz = 0; // rows since the start of the table or the last row with a fixed colour
};
