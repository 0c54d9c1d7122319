// Exports the records of a report as CSV or IOF XML.
#pragma once

#include "reports/model/ZNReportWriter.h"

class TBaseReportForm;

inline bool IsXML(TExportTyp typ) {
    return typ == TExportTyp::XML || typ == TExportTyp::XML3;
}

// Exports the report, and stores the file's name in LastExportDateiName. An existing file is
// replaced only when the new one is complete. Throws if the export fails.
void WriteReportExport(TBaseReportForm& report);
