// What the links between the groups of a report say: classes, clubs, courses, nations or regions.
#pragma once

#include "reports/publish/ZNReportHTMLWriter.h"

bool HasGroupLinks(const TZNReportWriter& report);

// Only for reports that have them. The link leads to an anchor; without a target the header tells
// nothing to link by.
QString GetNavigationCaption(const TZNReportWriter& report);
THTMLLink GetGroupLink(const TZNReportWriter& report, const QString& headerZeile);

// "H21" of "H21 (12)" and of "H21 (3/12)"; other brackets stay.
QString StripCount(const QString& text);
