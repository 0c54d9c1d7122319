// What teams owe that are marked as paid, before and after an import. It asks nobody: what the file
// doesn't say to be paid is booked as open to their clubs, and the protocol names the teams.
#pragma once

#include "entries/rules/Bezahlt.h"
#include "imports/ImportLine.h"

#include <QSet>

class TImportBezahlt {
public:
    void Begin(const TOLWKDaten& wk);     // old data is deleted, and no line taken yet
    void Say(int idNr) { said_ += idNr; } // the file has the team as paid, with all that it owes
    void Book(const TOLWKDaten& wk, TKarteiTable& clubDB, IImportProtokoll& protokoll);

private:
    TBezahlteStaffeln before_;
    QSet<int> said_;
};
