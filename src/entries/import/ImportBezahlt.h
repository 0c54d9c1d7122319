// What teams owe that are marked as paid, before and after an import. It asks nobody: what the file
// doesn't say to be paid is booked as open to their clubs, and the protocol names the teams. The
// same for the money of clubs that it leaves without teams.
//
// Only what is new of the payments in a list is booked (rules/Zahlungen.h).
#pragma once

#include "entries/rules/Zahlungen.h"
#include "imports/ImportLine.h"

#include <QSet>

class TImportBezahlt {
public:
    void ReadClubs(const TOLWKDaten& wk); // before anything is deleted
    // All teams will go. What was booked to their clubs goes too if the list says all amounts
    // again, else when a later one does.
    void ForgetTeams(const TOLWKDaten& wk, TKarteiTable& clubDB, bool comesAgain);
    void Begin(const TOLWKDaten& wk);     // old data is deleted, and no line taken yet
    void Say(int idNr) { said_ += idNr; } // the file has the team as paid, with all that it owes
    // The list has that amount. former is the team under whose number it was known before, if it
    // was: another one when that was deleted here.
    void SayAmount(int idNr, double amount, int former);
    void SayMark(int idNr, bool isPaid, double amount); // the same of a list in our own layout
    void TakeAmounts(TKarteiTable& teilnDB, TKarteiTable& clubDB); // marks whose fee is paid
    void Book(const TOLWKDaten& wk, TKarteiTable& clubDB, IImportProtokoll& protokoll);
    // Clubs whose teams have all gone: no bill shows what these have paid, or owe for special fees.
    void TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const;

    std::optional<TLastLines> Zahlungen; // to be saved after Book

private:
    struct TSaid {
        TCents Betrag;
        bool IsKnown = true; // from a list before
        bool IsOwn = false, IsPaid = true;
    };
    struct TNews {
        QString Name;
        TCents Liste = 0; // what the last one had
        TZahlung Jetzt = {};
        TCents Mehr = 0;
    };
    void TakeForgotten(int clubNr, TCents amount);
    TBuchungen AtClubs(const TBezahlteStaffeln& marked) const;
    TCents BesideMark(int idNr, const TBezahlteStaffel& team);
    void BookAmounts(const TBezahlteStaffeln& after, TKarteiTable& clubDB,
                     IImportProtokoll& protokoll);

    QSet<int> clubs_; // with teams
    TBezahlteStaffeln before_;
    QSet<int> said_;
    // By IdNr.
    std::map<int, TCents> fees_; // before the import
    std::map<int, TSaid> amounts_;
    std::map<int, TNews> news_;
    std::set<TLastTeam> saidAgain_; // of those that were deleted with all others
};
