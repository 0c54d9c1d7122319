// Writes the records behind a report as CSV or IOF XML. What they hold comes from the window.
#pragma once

#include "reports/model/ZNReportWriter.h"

class TBaseReportForm;

inline bool IsXML(TExportTyp typ) {
    return typ == TExportTyp::XML || typ == TExportTyp::XML3;
}

// As the report's settings say; sets LastExportDateiName. The file is replaced only when the new
// one is complete, and whatever keeps it from that is raised.
void WriteReportExport(TBaseReportForm& report);
