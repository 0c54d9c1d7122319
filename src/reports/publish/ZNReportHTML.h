// Writes a report as HTML: either one page, or a page for each group with a main page and a style
// sheet.
//
// In reports of classes, clubs and the like, each page has a bar of links to all groups, and the
// main page redirects to the first group. In other reports the main page lists the groups.
#pragma once

#include "reports/publish/ZNReportHTMLWriter.h"

#include <map>

class TZNFilePrintBox;

// Create a new object for each output.
class TZNReportHTML {
public:
    TZNReportHTML(TZNReportWriter& reportWriter, TReportHead head); // clears UploadFiles

    // Writes HTMLFileName and the other files, and lists all of them in UploadFiles: the groups,
    // the main page, the style sheet. Throws EFileError if it fails; UploadFiles is empty then.
    void Print();

private:
    struct TGroup {
        int Page = 0;        // from 1
        bool IsShown = true; // whether the header line is written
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
    std::map<int, TGroup> Groups; // by the index of the header line
    std::vector<THTMLLink> Links;
    bool IsSplit = false; // each group has a page; false without groups
    TUploadFiles Written;
    int OpenTable = 0; // number of its layout; 0: none
    bool AfterHeader = false;
};
