// What teams and clubs owe and have paid. Every list of fees, its labels and its export add up
// these bills, and so agree to the cent.
#pragma once

#include "entries/rules/Meldungen.h"

class TOLWKDaten;

// Rented chips, or one of the special fees.
struct TRechnungItem {
    int Anzahl = 0;
    TCents Betrag = 0; // for all of them
};

struct TRechnung {
    TCents Startgeld = 0; // with that of extra runners
    TRechnungItem MietChips;
    std::array<TRechnungItem, AnzSondergelder> Sondergeld;
    TCents Bezahlt = 0;

    TCents Extras() const; // rented chips and special fees
    TCents Summe() const { return Startgeld + Extras(); }
    TCents OpenBetrag() const { return Summe() - Bezahlt; }
    TRechnung& operator+=(const TRechnung& other);
};

// For the runners beyond the legs of its class.
TCents CalcStartgeldXtra(const TMldStaffel& staffel);
// A team that is marked as paid has paid all that it owes now, also for its rented chips.
TRechnung StaffelRechnung(const TMldStaffel& staffel, const TOLWKDaten& wk);
TRechnung StaffelRechnung(int idNr, const TOLWKDaten& wk); // as it is stored; nothing without it
// That of its teams, with its special fees and its own payment.
TRechnung ClubRechnung(const TMldClub& club, const TOLWKDaten& wk);
