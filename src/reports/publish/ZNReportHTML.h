// A report as HTML: one page, or one for each group with a main page and a style sheet. Reports of
// classes, clubs and the like get a bar of links to their groups, and their main page leads to the
// first one; that of other reports lists the groups.
#pragma once

#include "reports/publish/ZNReportHTMLWriter.h"

#include <map>

class TZNFilePrintBox;

// Good for one output.
class TZNReportHTML {
public:
    TZNReportHTML(TZNReportWriter& reportWriter, TReportHead head); // empties UploadFiles

    // Writes HTMLFileName and what belongs to it, and names all in UploadFiles: the groups, the
    // main page, the style sheet. A failure raises EFileError and leaves that list empty.
    void Print();

private:
    struct TGroup {
        int Page = 0;        // from 1
        bool IsShown = true; // its header line
        QString Anchor;
    };

    void FindGroups();
    void WritePages(TZNFilePrintBox& box);
    void WriteLine(int index);
    void WriteHeader(int index);
    int WriteCaptions();
    void EndTable();
    void EndPage();
    void WriteMainPage();
    QString PageFileName(int page) const;

    TZNReportWriter& ReportWriter;
    const std::vector<TReportZeile> Zeilen;
    TZNReportHTMLWriter HTMLWriter;
    std::map<int, TGroup> Groups; // by the index of their header lines
    std::vector<THTMLLink> Links;
    bool IsSplit = false; // and there are groups to split by
    TUploadFiles Written;
    int OpenTable = 0; // its layout; 0: none
    bool AfterHeader = false;
};
