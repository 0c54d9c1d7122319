// Writes a report as a single HTML page, or as several files: a main page, a page for each group,
// and a style sheet.
//
// If the groups are classes, clubs and the like, each page has links to all groups, and the main
// page redirects to the first group. Otherwise the main page lists the groups.
#pragma once

#include "reports/publish/ZNReportHTMLWriter.h"

#include <map>

class TZNFilePrintBox;

// Create a new object for each output.
class TZNReportHTML {
public:
    TZNReportHTML(TZNReportWriter& reportWriter, TReportHead head); // clears UploadFiles

    // Writes all files and lists them in UploadFiles. If writing fails, throws EFileError and
    // clears UploadFiles.
    void Print();

private:
    struct TGroup {
        int Page = 0;        // from 1
        bool IsShown = true; // whether the header line is written
        QString Anchor;
    };

    void CollectGroupsAndLinks();
    void WritePages(TZNFilePrintBox& box);
    void WriteLine(int index);
    void WriteHeader(int index);
    int WriteCaptionTables();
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
