// Exports the records of a report as CSV or IOF XML.
#pragma once

#include "reports/model/ZNReportWriter.h"

class TBaseReportForm;

inline bool IsXML(TExportTyp typ) {
    return typ == TExportTyp::XML || typ == TExportTyp::XML3;
}

// Exports the report and stores the file's name in LastExportDateiName. Replaces an existing file
// only when the new one is complete. Throws on failure.
void WriteReportExport(TBaseReportForm& report);
