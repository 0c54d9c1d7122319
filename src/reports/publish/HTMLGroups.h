// Links between the groups of a report in HTML pages. A group is a class, club, course, nation or
// region.
#pragma once

#include "reports/publish/ZNReportHTMLWriter.h"

bool HasGroupLinks(const TZNReportWriter& report);

// Call these two functions only if HasGroupLinks() is true. The link leads to the group's anchor.
// Its target is empty if `headerZeile` doesn't name a group.
QString GetNavigationCaption(const TZNReportWriter& report);
THTMLLink GetGroupLink(const TZNReportWriter& report, const QString& headerZeile);

// Returns "H21" for "H21 (12)" and "H21 (3/12)". Other brackets stay.
QString StripCount(const QString& text);
