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

class TOLWKDaten;

struct TStaffelSumme {
    QString Name; // "12  OLG Altdorf 1  H21"
    int ClubNr = 0;
    TCents Startgeld = 0;
    TCents Summe = 0;     // with extra runners and rented chips
    bool Bezahlt = false; // the mark
    bool IsNoted = true;  // what it says is stored
    TCents Gezahlt = 0;
    TCents Portal = 0; // see TZahlung
};
using TStaffelSummen = std::map<int, TStaffelSumme>; // by IdNr

// As all PCs have stored them, with the prices that wk has. With an IdNr only that team.
TStaffelSummen ReadKonten(const TOLWKDaten& wk, int idNr = 0);
int AnzZahlungen(const TOLWKDaten& wk); // that go with all teams; also parts

// The same, and marks that were set or taken since get the sums that they mean now. A failure is no
// more than logged: the next one does it.
TStaffelSummen NoteMarks(const TOLWKDaten& wk, int idNr = 0);
// Marked teams that owe another sum than before, and than was paid.
TStaffelSummen NewlyOpen(const TStaffelSummen& before, const TStaffelSummen& now);
TStaffelSummen NewlyOpen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr = 0);
// All that those of them owe that are marked is paid by now.
void BezahleRest(const TOLWKDaten& wk, TStaffelSummen teams);

// --- The table ---

void MakeZahlungDB(const QString& wkVerz); // where there is none yet
std::map<int, TZahlung> ReadZahlungen(const QString& wkVerz);
// Raises, and then has stored none of them.
void StoreZahlungen(const TOLWKDaten& wk, const TStaffelSummen& teams);
