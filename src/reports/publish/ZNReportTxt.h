// A report as a text file: a title block, the captions, and a line for each of the report's. The
// columns are filled up with blanks, or begin with a TAB.
#pragma once

#include "reports/model/ZNReportWriter.h"
#include "reports/output/ReportHead.h"

class TTextWriter;

class TZNReportTxt {
public:
    TZNReportTxt(TZNReportWriter& reportWriter, TReportHead head); // empties UploadFiles

    // Writes TXTFilename and names it in UploadFiles. Raises EFileError.
    void Print();

private:
    void WriteTitleBlock(TTextWriter& file) const;
    void WriteColumnHeadings(TTextWriter& file) const;
    QString ReportLine(const TReportZeile& zeile) const;
    QString JustifyLine(const QString& left, const QString& right) const;
    QString FormatBodyEntry(const TRptLabel& column, const QString& text, int width) const;

    TZNReportWriter& ReportWriter;
    const TReportHead Head;
    int ZeilenBreite; // characters
};
