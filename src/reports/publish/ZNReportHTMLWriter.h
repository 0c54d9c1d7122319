// Writes the elements of a report's HTML pages: HTML 4.01 with tables as wide as the layout says.
// TZNReportHTML decides what comes when. Every text and link that is given here is escaped here.
#pragma once

#include "framework/basics/TextWriter.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/output/ReportHead.h"
#include "reports/publish/HTMLStyles.h"

// Leads to a group: to its page, or to its anchor on this page.
struct THTMLLink {
    QString Caption;
    QString Target; // a file's name without folder, or the anchor's key
};

class TZNReportHTMLWriter {
public:
    // The report outlives it, and has its sizes.
    TZNReportHTMLWriter(const TZNReportWriter& reportWriter, TReportHead head);

    const QString HTMLMainDateiName; // with the time in front where the user wants it
    const QString CSSDateiName;      // empty when the style sheet stands in the pages

    // --- Files. Those that end one save it and raise EFileError. ---
    void PrintDateiAnfang(const QString& fileName);
    void PrintDateiEnde();
    void PrintAutoLink(const QString& target); // the whole main page, which leads on at once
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
    // Of all groups; the captions are the texts of their header lines.
    void PrintLinkTable(const std::vector<THTMLLink>& links);

    // --- The table of the lines of layout n ---
    void PrintTableStart(int n, bool showCaptions);
    void PrintRecord(int n, const TReportZeile& zeile);
    void PrintBlankRecord(int n);
    void PrintTableEnd();

private:
    struct TColumn {
        int Index; // of its field in a line's text
        TRptLabel Label;
        TCellStyle Style;
    };
    using TColumns = std::vector<TColumn>; // those that are shown, from left to right
    static constexpr int HeaderLayout = 0;

    static int WidthOnScreen(const TColumns& columns);
    int ColumnWidth(const TColumn& column) const;

    void WriteHeadStart(const QString& fileName);
    void WriteTitleAndBodyStart();
    void WriteStyleSheet(TTextWriter& file) const;
    void WriteReportTop();
    void WriteRowStart(const char* id = nullptr);
    void WriteRowEnd();
    const char* NextRowId();
    void WriteCell(const QString& html, const QString& id, const QString& attributes, bool nobr);
    void WriteCaption(const TColumn& column, const QString& caption,
                      const QString& attributes = {});
    void PrintLinkRecord(const THTMLLink& link);

    const TZNReportWriter& ReportWriter;
    const TReportHead Head;
    const QString DatumStr;
    const double HTMLZoomFaktor; // from the preview's pixels to the page's
    const int HTMLBreite;        // of tables across the whole report
    std::array<TColumns, 1 + TPerLayout<bool>::Anzahl> Columns;
    TTextWriter HTMLDatei;
    int tblAnz = 0; // rows since the table began, or since the last one of a fixed colour
};
