// What teams owe that are marked as paid, before and after an import. It asks nobody: what the file
// doesn't say to be paid is booked as open to their clubs, and the protocol names the teams. The
// same for the money of clubs that it leaves without teams.
#pragma once

#include "entries/rules/Bezahlt.h"
#include "imports/ImportLine.h"

#include <QSet>

class TImportBezahlt {
public:
    void ReadClubs(const TOLWKDaten& wk); // before anything is deleted
    void Begin(const TOLWKDaten& wk);     // old data is deleted, and no line taken yet
    void Say(int idNr) { said_ += idNr; } // the file has the team as paid, with all that it owes
    void Book(const TOLWKDaten& wk, TKarteiTable& clubDB, IImportProtokoll& protokoll);
    // Clubs whose teams have all gone: no bill shows what these have paid, or owe for special fees.
    void TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const;

private:
    QSet<int> clubs_; // with teams
    TBezahlteStaffeln before_;
    QSet<int> said_;
};
