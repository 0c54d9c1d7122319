// The sizes of a report's page in the layout editors, in whole millimetres.
#pragma once

#include "platform/devices/Printers.h"

#include <QMargins>

class TZNReportWriter;

struct TPageMeasures {
    QSize Paper;
    QMargins Margins; // at least the border that the printer can't reach
    int LineWidth;    // width available for the columns of a line
};

// `margins` are in tenths of a millimetre from the edge of the paper.
TPageMeasures MeasurePage(const TPrinterPage& page, const QMargins& margins);
TPageMeasures ActivatePrinterAndMeasurePage(const TZNReportWriter& report);
