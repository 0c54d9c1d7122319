// A column of a report line: its field, caption, position and format.
#pragma once

#include "framework/basics/FontText.h"

#include <optional>

// Field ids with the same meaning in all reports. The report window defines the others.
enum TRptFeldId { rfText = 0, rfLeer = 56 };

struct TRptLabel {
    // The text above the column: GetDisplayText(), unless the report replaces it while it is built.
    QString Caption;

    QString OrgText;     // default caption; German, for MLText
    QString OrgTextRoot; // in a series: the default caption without the column's number
    QString LabelText;   // the user's own caption
    bool ShowField = true;
    int XPos = -1; // tenths of a millimetre from the left margin
    int Breite = -1;
    int Format = 0; // 0 left, 1 centred, 2 right
    int FeldId = -1;
    int SerienIndex = -1;        // number in a series of columns with the same field id: 1, 2 …
    std::optional<TZNFont> Font; // std::nullopt: the report's font

    // Set by TZNReportWriter::CalcSizes: position and width in pixels on the screen, and width in
    // characters for text files.
    int rgXPos = -1;
    int rgBreite = -1;
    int AnzSpalten = 0;

    QString GetDisplayText() const; // the default of Caption
    QString GetDescription() const; // the column's name in the layout editor
    bool IsDefaultDisplaytext() const;

    // Splits a caption such as "Posten 12" into the series name "Posten " and the number 12.
    void SplitSerienText();

    QString WriteToIniString() const;
    bool ReadFromIniString(const QString& text); // false: the text is invalid
};
