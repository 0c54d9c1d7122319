// What teams have paid, before and after an import. It asks nobody: what the file doesn't say to be
// paid stays open, and the protocol names the teams. The same for the money of clubs that it leaves
// without teams.
#pragma once

#include "entries/rules/Zahlungen.h"
#include "imports/ImportLine.h"

class TImportBezahlt {
public:
    void Begin(const TOLWKDaten& wk); // before anything is changed

    // A team of the file, and the number that it had before all were deleted, or else the same. A
    // portal that is silent may have taken back what it had said, or never says anything.
    void AddTeam(int idNr, int former, bool isSilent) {
        teams_[idNr].Former = former;
        teams_[idNr].IsSilent = isSilent;
    }
    void SayAmount(int idNr, double amount) { teams_[idNr].Portal = ToCents(amount); }
    // A list of our own layout has only the mark. A new one pays the fee that the list names, if it
    // does. It covers what the list itself makes dearer, unless it was left from the former class.
    void SayMark(int idNr, std::optional<double> fee, bool isLeft) {
        teams_[idNr].PaysMore = !isLeft;
        if (fee) teams_[idNr].Fee = ToCents(*fee);
    }

    // Marks the teams whose fee is paid, and no longer those who have got all of it back. What
    // another desk has taken meanwhile counts too. It is part of a batch over teams and payments.
    void Book(const TOLWKDaten& wk, TKarteiTable& teilnDB, IImportProtokoll& protokoll);

    // Clubs whose teams have all gone: no bill shows what these have paid, or owe for special fees.
    void TellClubsLeft(const TOLWKDaten& wk, IImportProtokoll& protokoll) const;

private:
    struct TTeam {
        int Former = 0;
        std::optional<TCents> Portal, Fee;
        bool PaysMore = false, IsSilent = false;
    };
    void BookTeam(int idNr, const TTeam& team, TStaffelSumme& now, IImportProtokoll& protokoll);

    TStaffelSummen before_;
    std::map<int, TTeam> teams_;
};
