// Copies a relay competition into another one, whole or in parts.
#pragma once

#include "data/rules/Verluste.h"

#include <QDate>

#include <functional>

struct TWKCopyOptions {
    QString QuellVerz, ZielVerz;
    QString Bez;        // the target's name after copying
    QDate Datum = {};   // the target's date if it gets the settings; invalid: the source's date
    bool IsNew = false; // starts as an empty competition, whatever the target's folder holds

    bool All = true; // copies all files and the logs; false: only the parts below
    bool Club = false, Kat = false, Bahnen = false;
    bool Teiln = false;          // needs Club and Kat; payments are copied too
    bool KatClearStl = false;    // clears start times, first bib numbers, mass and chasing starts
    bool TeilnClearZiel = false; // clears results; also works with All
    bool TeilnClearStartnr = false;

    // Returns whether all settings are copied. Otherwise the target keeps its date and headings,
    // and only gets settings that copied data needs:
    // - zero time and card settings, if times are copied
    // - numbering settings, if bib numbers are copied
    bool CopiesSettings() const { return IsNew || All; }
    // Returns whether the target's teams stay. If the target has teams, its clubs and classes must
    // stay too.
    bool KeepsTargetTeams() const { return !IsNew && !All && !Teiln; }

    // Called at the beginning of each step, with a translated text. Must not process events.
    std::function<void(const QString& text, int step, int steps)> OnStep = {};
};

// Counts what the target would lose: teams, control lists, and clubs and classes that only it has.
TVerluste VerlusteByCopy(const TWKCopyOptions& kopie);

// Closes all tables of the program. If CopyWK() throws, the target is unchanged.
void CopyWK(const TWKCopyOptions& kopie);

// Returns the copied classes with mass restarts or chasing starts. Warn the user of them, since
// they start at the times of the source competition.
QStringList CopiedKatsWithNotstartOrRestart(const TWKCopyOptions& kopie);
