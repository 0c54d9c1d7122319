// Rearranges the lines of a report after a change of its columns. Protocols need this because they
// are never built again.
//
//     const TFormerColumns former(report);
//     … // change the columns of `report`
//     former.AdaptLinesToNewColumns();
#pragma once

#include "reports/model/ZNReportWriter.h"

class TFormerColumns {
public:
    explicit TFormerColumns(TZNReportWriter& report);

    void AdaptLinesToNewColumns() const;
    void Restore() const; // undoes the change of the columns

private:
    TZNReportWriter& report_;
    const TRptLabelListe header_;
    const TPerLayout<TRptLabelListe> listen_;
};
