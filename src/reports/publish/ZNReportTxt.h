// Writes a report as a text file. Columns are padded with blanks or begin with a TAB.
#pragma once

#include "reports/model/ZNReportWriter.h"
#include "reports/output/ReportHead.h"

class TTextWriter;

class TZNReportTxt {
public:
    TZNReportTxt(TZNReportWriter& reportWriter, TReportHead head); // clears UploadFiles

    // Writes TXTFilename and adds it to UploadFiles. Throws EFileError.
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
