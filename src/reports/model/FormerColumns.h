// Remembers the columns of a report before they change, and rearranges the existing lines to fit
// the new columns. A protocol needs this because it is never built again.
//
//     const TFormerColumns former(report);
//     … // change the columns of `report`
//     former.RearrangeLines();
#pragma once

#include "reports/model/ZNReportWriter.h"

class TFormerColumns {
public:
    explicit TFormerColumns(TZNReportWriter& report);

    void RearrangeLines() const;
    void Restore() const; // undoes the change of the columns

private:
    TZNReportWriter& report_;
    const TRptLabelListe header_;
    const TPerLayout<TRptLabelListe> listen_;
};
