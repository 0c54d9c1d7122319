// The part of a page's style sheet that makes its tables fit on a phone. There a column is as wide
// as its longest text; only long texts are broken into lines, and they share what is left.
#pragma once

#include "reports/model/ZNReportWriter.h"

// Of the classes that the pages have for layout n: "t1" its tables, "k10" its first column and so
// on. The columns are indexes of the layout, in the order of the page. The width is that of the
// whole page, below which this counts.
class TNarrowScreen {
public:
    explicit TNarrowScreen(int pageWidth);

    void AddTable(const TZNReportWriter& report, int n, const std::vector<int>& columns);
    QStringList StyleLines() const;

private:
    QStringList lines_;
};
