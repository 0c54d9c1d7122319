// The texts about the competition in the head of a printed or published page.
#pragma once

#include <QString>

struct TReportHead {
    QString WKStr;                 // name of the competition
    QString L2LeftStr, L2RightStr; // texts of a second line
    bool PrintExtraLine2 = false;  // whether the second line is printed
};
