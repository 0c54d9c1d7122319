// Positions the texts of a report's line.
//
// A text that is wider than its column extends into free space beside it. If there isn't enough, it
// is shortened in the middle, because a team's name ends with its number.
#pragma once

#include <QColor>
#include <QFont>
#include <QString>

#include <vector>

class QPaintDevice;

struct TLineText {
    int Column; // index in the layout
    QString Text;
    QFont Font;
    QColor Color;
    int Format; // 0 left, 1 centred, 2 right
    double Left, Width;
    double TextWidth = 0;
    bool IsShortened = false;
};

// Moves and shortens the texts so that they don't overlap. Set Left and Width to those of the
// column, without the gap to the next column. TextWidth is calculated.
void FitLineTexts(std::vector<TLineText>& texts, double rightEdge, double gap,
                  QPaintDevice* device);
