// The page of a report as the editors show it, in whole millimetres.
#pragma once

#include "platform/devices/Printers.h"

#include <QMargins>

class TZNReportWriter;

struct TPageMeasures {
    QSize Paper;
    QMargins Margins; // none is less than the border that the printer doesn't reach
    int LineWidth;    // the room for the columns of a line
};

// The margins are tenths of a millimetre from the edge of the paper.
TPageMeasures MeasurePage(const TPrinterPage& page, const QMargins& margins);
TPageMeasures MeasurePage(const TZNReportWriter& report); // takes its printer into use
