// Prints a report with the printer settings of its layout. Each copy is a separate job.
#pragma once

#include "reports/print/ZNReportPrintBase.h"

class TZNReportPrint : public TZNReportPrintBase {
public:
    TZNReportPrint(TZNReportWriter& report, TReportHead head)
        : TZNReportPrintBase(report, std::move(head)) {}

    // If ShowBox is set, a box shows the progress, and the user can cancel the remaining copies.
    void Print() override;
};
