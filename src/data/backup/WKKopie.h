// Copies a relay competition into another one, whole or in parts.
#pragma once

#include <QString>

#include <functional>

struct TWKKopie {
    QString QuellVerz, ZielVerz;
    QString Bez;        // of the target afterwards
    bool IsNew = false; // the target begins as an empty competition, whatever its folder holds

    bool Alles = true; // all files and the logs. Else the settings, and these:
    bool Club = false, Kat = false, Bahnen = false;
    bool Teiln = false;       // only together with clubs and classes
    bool KatClearStl = false; // start times, first start numbers, mass and chase starts
    bool TeilnClearZiel = false, TeilnClearStartnr = false;

    // Tells the next step, in the user's language. It must let no events through.
    std::function<void(const QString& text, int step, int steps)> OnStep = {};
};

// The target gets all of it or stays as it is. Closes all tables of the program. Failures are
// raised.
void CopyWK(const TWKKopie& kopie);
