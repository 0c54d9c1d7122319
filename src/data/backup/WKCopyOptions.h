// Copies a relay competition into another one, whole or in parts.
#pragma once

#include "data/rules/Verluste.h"

#include <QDate>

#include <functional>

struct TWKCopyOptions {
    QString QuellVerz, ZielVerz;
    QString Bez;        // of the target afterwards
    QDate Datum = {};   // the same, where it takes the settings; none: that of the source
    bool IsNew = false; // the target begins as an empty competition, whatever its folder holds

    bool All = true; // all files and the logs. Else these:
    bool Club = false, Kat = false, Bahnen = false;
    bool Teiln = false;       // only together with clubs and classes. Payments come with the teams
    bool KatClearStl = false; // start times, first start numbers, mass and chase starts
    bool TeilnClearZiel = false; // also beside Alles
    bool TeilnClearStartnr = false;

    // Who only fetches clubs, classes or teams keeps his own date and headings. With the times of
    // teams comes what they count by, the zero time and the settings of the cards, and with their
    // numbers how these were given.
    bool CopiesSettings() const { return IsNew || All; }
    // Only clubs, classes or courses for the open competition, in place of its own. Teams need the
    // clubs and classes that they have, so it must have none yet; courses may come at any time.
    bool KeepsTargetTeams() const { return !IsNew && !All && !Teiln; }

    // Tells the next step, in the user's language. It must let no events through.
    std::function<void(const QString& text, int step, int steps)> OnStep = {};
};

// What the target would lose by it: its teams and control lists, and the clubs and classes that the
// source doesn't have. Nothing when it is no competition yet.
TVerluste VerlusteByCopy(const TWKCopyOptions& kopie);

// The target gets all of it or stays as it is. Closes all tables of the program. Failures are
// raised.
void CopyWK(const TWKCopyOptions& kopie);

// The copied classes that have mass starts or restarts: nobody looks for those of last year, and
// slow teams would start there.
QStringList KatsWithNotstartOrRestart(const TWKCopyOptions& kopie);
