// A picture on a page of a report or on a label.
#pragma once

#include <QString>

#include <vector>

// Positions are in millimetres from the upper left corner of the label or page.
struct TGrafikFeld {
    QString Dateiname;
    int XPos = -1;
    int YPos = -1; // lower edge
    int Breite = 0;
    bool IsDazeLabel = false; // each label replaces it by a picture of its own

    QString WritetoIniString() const;
    // Returns false, and changes nothing, if the text is invalid.
    bool ReadFromIniString(const QString& text);
    bool operator==(const TGrafikFeld&) const = default;
};

using TGrafikFeldListe = std::vector<TGrafikFeld>;
