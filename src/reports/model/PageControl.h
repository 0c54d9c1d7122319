#pragma once

#include "reports/model/ZNReportWriter.h"

// Returns whether lines of this type show nothing, and only break or renumber the pages.
inline bool IsPageControl(int zTyp) {
    return zTyp == ztFF || zTyp == ztCondFF || zTyp == ztResetPageNo;
}
