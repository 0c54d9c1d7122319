// What the head of a printed or published page tells of the competition.
#pragma once

#include <QString>

struct TReportHead {
    QString WKStr;                 // its name
    QString L2LeftStr, L2RightStr; // of a second line,
    bool PrintExtraLine2 = false;  // which is there only with this
};
