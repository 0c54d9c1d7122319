// What teams that are marked as paid have to pay. The mark covers all that a team owes, and so
// would cover what comes later too: a rented chip, another class, a new price. Who changes that
// compares the sums, and what isn't paid as well is booked to what the club has paid beside its
// teams: 2.00 more owed are -2.00 there.
//
//     const TStaffelSummen before = ReadBezahlte(wk);
//     … change classes, runners or prices
//     FrageBezahlt(this, VergleicheBezahlte(before, ReadBezahlte(wk)));
#pragma once

#include "entries/rules/Startgeld.h"
#include "tables/engine/KarteiTable.h"

#include <map>

class TOLWKDaten;

struct TStaffelSumme {
    QString Name; // "12  OLG Altdorf 1  H21"
    int ClubNr = 0;
    TCents Startgeld = 0;
    TCents Summe = 0; // with extra runners and rented chips
    bool Bezahlt = false;
};
using TStaffelSummen = std::map<int, TStaffelSumme>; // by IdNr

// As all PCs have stored them, with the prices that wk has.
TStaffelSummen ReadSummen(const TOLWKDaten& wk);
std::optional<TStaffelSumme> ReadSumme(const TOLWKDaten& wk, int idNr);
// Only those that are marked.
TStaffelSummen ReadBezahlte(const TOLWKDaten& wk);
std::optional<TStaffelSumme> ReadBezahlte(const TOLWKDaten& wk, int idNr);

struct TUnterschied {
    int IdNr = 0;
    QString Name;
    int ClubNr = 0;
    TCents Vorher = 0, Jetzt = 0;

    TCents Mehr() const { return Jetzt - Vorher; }
};
using TUnterschiede = std::vector<TUnterschied>;

// Teams marked before and after, whose sums differ. Who sets a mark means all that is owed then.
TUnterschiede VergleicheBezahlte(const TStaffelSummen& before, const TStaffelSummen& after);

// What clubs have paid more beside their teams, by their numbers. Vacant places belong to nobody.
using TBuchungen = std::map<int, TCents>;
void Buche(TKarteiTable& clubDB, const TBuchungen& buchungen);
// Books them as not paid. Returns those without a club, whose differences have no place.
TUnterschiede BucheOffen(TKarteiTable& clubDB, const TUnterschiede& unterschiede);
