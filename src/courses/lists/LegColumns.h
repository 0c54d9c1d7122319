// A series of report columns, one for each leg.
#pragma once

#include "reports/window/BaseReport.h"

class TLegColumns {
public:
    TLegColumns(TBaseReportForm& form, int line, int feldId)
        : form_(form), line_(line), feldId_(feldId) {}

    void SetCaptions(); // the numbers of the legs
    // Warns once for each layout that has fewer leg columns than a class has legs.
    void WarnIfTooFewColumns();

private:
    TBaseReportForm& form_;
    const int line_, feldId_;
    std::optional<std::pair<QString, int>> checked_; // the layout's name and number of columns
};
