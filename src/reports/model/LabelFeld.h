// A field of a label: a value of the report, a fixed text or a line.
#pragma once

#include "framework/basics/FontText.h"

#include <optional>
#include <vector>

// Field ids with the same meaning on all labels. The report window defines the others.
enum TLabelFeldId { lfText = 0, lfLinie = 11, lfWettkampf = 12 };

struct TLabelFeld {
    static constexpr int GanzeBreite = 1000; // mm; the field reaches to the label's right edge

    QString Feldname; // German, for MLText
    // The user's text. Texts that the program supplies are in Feldname.
    QString FixedText;
    // Millimetres from the label's upper left corner.
    int XPos = -1;
    int YPos = -1; // baseline of the text
    int Breite = -1;
    int Format = 0; // 0 left, 1 centred, 2 right
    int FeldId = lfText;
    std::optional<TZNFont> Font; // std::nullopt: the layout's font

    QString GetDescription() const;  // the name shown to users
    QString FixedTextToDraw() const; // for text fields

    QString WritetoIniString() const;
    // Returns false, and changes nothing, if the text is invalid.
    bool ReadFromIniString(const QString& text);
    bool operator==(const TLabelFeld&) const = default;
};

using TLabelFeldListe = std::vector<TLabelFeld>;
