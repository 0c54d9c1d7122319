// Prints a report with the printer settings of its layout. Each copy is a job of its own.
#pragma once

#include "reports/print/ZNReportPrintBase.h"

class TZNReportPrint : public TZNReportPrintBase {
public:
    TZNReportPrint(TZNReportWriter& report, TReportHead head)
        : TZNReportPrintBase(report, std::move(head)) {}

    // With ShowBox the user sees how far it is, and can cancel the copies that haven't gone out.
    void Print() override;
};
