// Copies a relay competition into another one, whole or in parts.
#pragma once

#include "data/rules/Verluste.h"

#include <QDate>

#include <functional>

struct TWKCopyOptions {
    QString QuellVerz, ZielVerz;
    QString Bez;        // the target's name after copying
    QDate Datum = {};   // the target's date if it gets the settings; invalid: the source's date
    bool IsNew = false; // the target begins as an empty competition, whatever its folder holds

    bool All = true; // copies all files and the logs; false: only the parts below
    bool Club = false, Kat = false, Bahnen = false;
    bool Teiln = false;       // needs Club and Kat; payments are copied too
    bool KatClearStl = false; // clears start times, first start numbers, mass starts and restarts
    bool TeilnClearZiel = false; // clears results; also works with All
    bool TeilnClearStartnr = false;

    // Returns whether all settings are copied. If only clubs, classes or teams are copied, the
    // target keeps its own date and headings. Some settings are copied together with the data that
    // depends on them: zero time and card settings with the times of teams, and the numbering
    // settings with start numbers.
    bool CopiesSettings() const { return IsNew || All; }
    // Returns whether only clubs, classes or courses replace those of the open competition. For
    // clubs and classes it must have no teams yet, since teams refer to them. Courses can be copied
    // at any time.
    bool KeepsTargetTeams() const { return !IsNew && !All && !Teiln; }

    // Called at the beginning of each step, with a translated text. It must not process events.
    std::function<void(const QString& text, int step, int steps)> OnStep = {};
};

// Counts what the target would lose by the copy: its teams and control lists, and the clubs and
// classes that the source doesn't have. Returns no losses if the target isn't a competition yet.
TVerluste VerlusteByCopy(const TWKCopyOptions& kopie);

// Copies the competition. If it throws, the target is unchanged. Closes all tables of the program.
void CopyWK(const TWKCopyOptions& kopie);

// Returns the copied classes that have mass starts or restarts. Users overlook such times from last
// year, and slow teams would then start in them.
QStringList KatsWithNotstartOrRestart(const TWKCopyOptions& kopie);
