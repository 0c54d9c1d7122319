// Helpers for text files and HTML pages, which show a report's columns one after the other.
#pragma once

#include "reports/model/ZNReportWriter.h"

std::vector<int> ShownColumnsInOrder(const TRptLabelListe& liste);

// Removes blanks, style marks and other control characters from both ends.
QString TrimField(QStringView field);
