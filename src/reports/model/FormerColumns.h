// The columns of a report before they change. The lines that are there have to go along with them:
// a protocol is never built again.
//
//     const TFormerColumns former(report);
//     … // changes its columns
//     former.RearrangeLines();
#pragma once

#include "reports/model/ZNReportWriter.h"

class TFormerColumns {
public:
    explicit TFormerColumns(TZNReportWriter& report);

    void RearrangeLines() const;
    void Restore() const; // instead: the report gets its columns back

private:
    TZNReportWriter& report_;
    const TRptLabelListe header_;
    const TPerLayout<TRptLabelListe> listen_;
};
