// What has been paid for teams. Whoever sets a team's mark pays all that it owes then, and a list
// says its own sum; that is stored in a table, which is made with the first payment. A bill is what
// is owed less that. So nothing has to follow when a class, a price, a runner or a card changes;
// people are only asked whether the difference is paid too:
//
//     const TStaffelSummen before = NoteMarks(wk);
//     … change teams, classes, runners or prices
//     FrageBezahlt(this, NewlyOpen(wk, before));
//
// A mark that another program has set or taken has no sum yet, and means all that the team owes.
// What a club has paid beside its teams is what people type there.
#pragma once

#include "entries/rules/Meldungen.h"

#include <functional>

class TOLWKDaten;

// What is paid by the team's present mark, and how that is stored: otherwise until the mark is
// noted.
struct TStaffelSumme : TZahlung {
    TZahlung Stored;
    QString Name; // "12  OLG Altdorf 1  H21"
    int ClubNr = 0;
    TCents Startgeld = 0;
    TCents Summe = 0; // with extra runners and rented chips

    bool IsStored() const { return TZahlung::operator==(Stored); }
};
using TStaffelSummen = std::map<int, TStaffelSumme>; // by IdNr

// As all PCs have stored them, with the prices that wk has. With an IdNr only that team.
TStaffelSummen ReadKonten(const TOLWKDaten& wk, int idNr = 0);
// Of the club's bill.
TCents OffenerBetrag(const TOLWKDaten& wk, int clubNr);

void MakeZahlungDB(const TOLWKDaten& wk); // where there is none yet
// Nobody else changes any between reading and storing them. Raises, and then has stored none.
TStaffelSummen ChangeZahlungen(const TOLWKDaten& wk, int idNr,
                               const std::function<void(int idNr, TStaffelSumme& team)>& change);

// Marks that were set or taken since get the sums that they mean now. A failure is no more than
// logged: the next one does it.
TStaffelSummen NoteMarks(const TOLWKDaten& wk, int idNr = 0);
// Marked teams that owe another sum than before, and than was paid.
TStaffelSummen NewlyOpen(const TStaffelSummen& before, const TStaffelSummen& now);
TStaffelSummen NewlyOpen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr = 0);
// All that these owe is paid by now. So is what another desk has taken since they were read.
void BezahleRest(const TOLWKDaten& wk, const TStaffelSummen& teams);
