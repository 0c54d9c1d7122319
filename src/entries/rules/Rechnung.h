// Computes what teams and clubs owe and have paid. Fee lists, labels and exports all use this code,
// so they agree to the cent.
#pragma once

#include "entries/rules/Meldungen.h"

class TOLWKDaten;

// Rented cards, or one of the special fees.
struct TRechnungItem {
    int Anzahl = 0;
    TCents Betrag = 0; // total price
};

struct TRechnung {
    TCents Startgeld = 0; // includes the fee for extra runners
    TRechnungItem MietChips;
    std::array<TRechnungItem, AnzSondergelder> Sondergeld;
    TCents Bezahlt = 0;

    TCents MietChipsAndSondergeld() const; // rented cards and special fees
    TCents Summe() const { return Startgeld + MietChipsAndSondergeld(); }
    TCents OpenBetrag() const { return Summe() - Bezahlt; }
    TRechnung& operator+=(const TRechnung& other);
};

// Returns the fee for the runners beyond the number of legs of the class.
TCents CalcStartgeldXtra(const TMldStaffel& staffel);
// Returns the team's bill. A team marked as paid has paid all that it owes now, also rented cards.
TRechnung StaffelRechnung(const TMldStaffel& staffel, const TOLWKDaten& wk);
// Reads the stored team. Returns an empty bill if there is none.
TRechnung StaffelRechnung(int idNr, const TOLWKDaten& wk);
// Adds up the bills of the club's teams, its special fees and its own payment.
TRechnung ClubRechnung(const TMldClub& club, const TOLWKDaten& wk);
