// A field of a label: a value of the report, a fixed text or a line.
#pragma once

#include "framework/basics/FontText.h"

#include <optional>
#include <vector>

// Field ids that mean the same on all labels. The others come from the report window.
enum TLabelFeldId { lfText = 0, lfLinie = 11, lfWettkampf = 12 };

struct TLabelFeld {
    static constexpr int GanzeBreite = 1000; // reaches to the label's right edge

    QString Feldname; // translated where it is shown
    // Of a text or line. A text of the program's own has none: it is its name.
    QString FixedText;
    // Millimetres from the label's upper left corner.
    int XPos = -1;
    int YPos = -1; // baseline of the text
    int Breite = -1;
    int Format = 0; // 0 left, 1 centred, 2 right
    int FeldId = lfText;
    std::optional<TZNFont> Font; // none: the layout's

    QString GetDescription() const; // its name for people
    QString GetFixedText() const;   // of a text, as it is drawn

    QString WritetoIniString() const;
    bool ReadFromIniString(const QString& text); // false: as it was
    bool operator==(const TLabelFeld&) const = default;
};

using TLabelFeldListe = std::vector<TLabelFeld>;
