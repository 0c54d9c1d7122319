// Links between the groups of a report in HTML pages. A group is a class, club, course, nation or
// region.
#pragma once

#include "reports/publish/ZNReportHTMLWriter.h"

bool HasGroupLinks(const TZNReportWriter& report);

// Call these two functions only if HasGroupLinks() is true. The link's target is an anchor, or
// empty if the header line has no text for it.
QString GetNavigationCaption(const TZNReportWriter& report);
THTMLLink GetGroupLink(const TZNReportWriter& report, const QString& headerZeile);

// Returns "H21" for "H21 (12)" and "H21 (3/12)". Other brackets stay.
QString StripCount(const QString& text);
