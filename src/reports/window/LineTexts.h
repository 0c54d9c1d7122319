// The texts of one line of a report in their places.
//
// A text that is longer than its column goes on into what is free beside it in this line. When that
// isn't enough it is shortened in its middle: a team's name ends with its number.
#pragma once

#include <QColor>
#include <QFont>
#include <QString>

#include <vector>

class QPaintDevice;

struct TLineText {
    int Column; // of the layout
    QString Text;
    QFont Font;
    QColor Color;
    int Format; // 0 left, 1 centred, 2 right
    double Left, Width;
    double TextWidth = 0;
    bool IsShortened = false;
};

// Before it, Left and Width are those of the column without the gap to the next one, and TextWidth
// is open. The line ends at the right edge.
void FitLineTexts(std::vector<TLineText>& texts, double rightEdge, double gap,
                  QPaintDevice* device);
