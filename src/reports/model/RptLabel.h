// A column of a report's line: what it shows, and where.
#pragma once

#include "framework/basics/FontText.h"

#include <optional>

// Field ids that mean the same in all reports. The others come from the report window.
enum TRptFeldId { rfText = 0, rfLeer = 56 };

struct TRptLabel {
    // The text shown above the column. Reports may change it while they are built; otherwise it is
    // GetDisplayText.
    QString Caption;

    QString OrgText;     // the default caption; translated where it is shown
    QString OrgTextRoot; // of a column in a series: the default caption without its number
    QString LabelText;   // the user's own caption
    bool ShowField = true;
    int XPos = -1; // tenths of a millimetre from the left margin
    int Breite = -1;
    int Format = 0; // 0 left, 1 centred, 2 right
    int FeldId = -1;
    int SerienIndex = -1;        // 1, 2 … of several columns with one field id
    std::optional<TZNFont> Font; // none: the report's

    // Place and width on the screen in pixels, and the width in letters for lists in text files;
    // all by TZNReportWriter::CalcSizes.
    int rgXPos = -1;
    int rgBreite = -1;
    int AnzSpalten = 0;

    QString GetDisplayText() const; // the caption by default
    QString GetDescription() const; // its name in the layout editor
    bool IsDefaultDisplaytext() const;

    // Makes "Posten 12" the column 12 of the series "Posten ".
    void SplitSerienText();

    QString WriteToIniString() const;
    bool ReadFromIniString(const QString& text); // false: of no use
};
