#pragma once

#include "reports/model/ZNReportWriter.h"

// A line of this type shows nothing: it breaks or renumbers the pages.
inline bool IsPageControl(int zTyp) {
    return zTyp == ztFF || zTyp == ztCondFF || zTyp == ztResetPageNo;
}
