// What has been paid for teams. The mark of a team says: all that it owes. Only where that isn't so
// the sum itself is known too: of a part that a portal has, or of what was paid before the team got
// a dearer class. Nothing of it is booked anywhere; bills work out the rest. What a club has paid
// beside its teams is what people type there.
//
//     const TStaffelSummen before = ReadSummen(wk);
//     … change teams, classes, runners or prices
//     FrageBezahlt(this, FolgeZahlungen(wk, before));
#pragma once

#include "entries/rules/Meldungen.h"
#include "imports/LastLines.h"

class TOLWKDaten;

struct TStaffelSumme {
    QString Name; // "12  OLG Altdorf 1  H21"
    int ClubNr = 0;
    TCents Startgeld = 0;
    TCents Summe = 0;     // with extra runners and rented chips
    bool Bezahlt = false; // the mark
    TCents Gezahlt = 0;
    TCents Portal = 0; // see TZahlung
    bool operator==(const TStaffelSumme&) const = default;

    // After the team, or what it owes, has changed: what was paid stays so. Whoever sets the mark
    // means all that is owed then; without it stays what the portal has said, if that was only a
    // part.
    void FolgeZahlung(const TStaffelSumme& before);
};
using TStaffelSummen = std::map<int, TStaffelSumme>; // by IdNr

// As all PCs have stored them, with the prices that wk has. With an IdNr only that team.
TStaffelSummen ReadSummen(const TOLWKDaten& wk, int idNr = 0); // paid is what their marks say
TStaffelSummen ReadKonten(const TOLWKDaten& wk, int idNr = 0); // what was paid indeed
int AnzZahlungen(const TOLWKDaten& wk);                        // that go with all teams; also parts

// What their marks don't say lies in the competition's folder with the lines of the lists.
TLastLines ReadZahlungen(const QString& wkVerz);
TZahlung ZahlungOf(const TLastLines& zahlungen, int idNr);
void KeepZahlung(TLastLines& zahlungen, int idNr, const TStaffelSumme& team);

// The payment of a team that leaves goes with it. Returns the marked teams that owe another sum
// than before, and than was paid.
TStaffelSummen FolgeZahlungen(TLastLines& zahlungen, const TStaffelSummen& before,
                              const TStaffelSummen& after);
// The same at once. A failure is no more than logged: the change itself is stored.
TStaffelSummen FolgeZahlungen(const TOLWKDaten& wk, const TStaffelSummen& before, int idNr = 0);
// All that these marked teams owe is paid by now.
void BezahleRest(const TOLWKDaten& wk, const TStaffelSummen& teams);
