// What text files and HTML pages share: they have columns one after the other, and no sheets.
#pragma once

#include "reports/model/ZNReportWriter.h"

// The indexes of the columns that are shown, from left to right.
std::vector<int> ShownColumnsInOrder(const TRptLabelListe& liste);

// Without blanks, style marks and other control characters at its ends.
QString TrimField(QStringView field);
