// What clubs have paid, before and after an import. It asks nobody: what the file doesn't say to be
// paid is booked as open to their clubs, and the protocol names the teams. The same for the money
// of clubs that it leaves without teams.
//
// Only what is new of the payments in a list is booked (rules/Zahlungen.h).
#pragma once

#include "entries/rules/Zahlungen.h"
#include "imports/ImportLine.h"

class TImportBezahlt {
public:
    void Begin(const TOLWKDaten& wk);           // before anything is changed
    void ForgetClubs() { areClubsNew_ = true; } // they were deleted with all that stood there

    // A team of the file, and the number that it had before it was deleted and entered anew, or
    // else the same. 0: it is new, and what another one has paid in its place stays with that one's
    // club.
    void AddTeam(int idNr, int former);
    void SayAmount(int idNr, double amount) { teams_[idNr].Portal = ToCents(amount); }
    // A list of our own layout has only the mark. It covers all that the team owes, unless it was
    // left from the former class.
    void SayMark(int idNr, bool isPaid, bool isLeft);

    // Marks the teams whose fee is paid, and books to the clubs what their marks don't cover.
    void Book(const TOLWKDaten& wk, TKarteiTable& teilnDB, TKarteiTable& clubDB,
              IImportProtokoll& protokoll);
    const TLastLines& Zahlungen() const { return *zahlungen_; } // to be saved then

    // Clubs whose teams have all gone: no bill shows what these have paid, or owe for special fees.
    void TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const;

private:
    struct TTeam {
        int Former = 0;
        std::optional<TCents> Portal;
        std::optional<bool> Mark;
        bool IsLeft = false;
    };
    // As the import has found it.
    struct TStand {
        TZahlung Zahlung;
        TStaffelSumme Staffel;
        int ClubNr = 0;
        TCents Rest = 0; // that stands at this club
    };
    TStand FindStand(int idNr, const TTeam& team, const TStaffelSumme& now) const;
    void TakeFromClub(int clubNr, TCents rest, TBuchungen& buchungen) const;
    void ForgetDeleted(const TStaffelSummen& after, TBuchungen& buchungen);
    TZahlung BookTeam(int idNr, const TStaffelSumme& now, TBuchungen& buchungen,
                      IImportProtokoll& protokoll) const;
    void BookOthers(const TStaffelSummen& after, TKarteiTable& clubDB, IImportProtokoll& protokoll);

    std::optional<TLastLines> zahlungen_;
    TStaffelSummen before_;
    std::map<int, TTeam> teams_;
    bool areClubsNew_ = false;
};
