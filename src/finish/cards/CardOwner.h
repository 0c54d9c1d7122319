// Whose card it is.
//
// The runner is found by his chip number, else by his additional one, else by the second number of
// a Dazetag. Where several are entered with it, it is the one who has this very run stored, else
// the first without a card. When all have another run stored, it goes to a later leg of the team
// that has no chip number, and failing that it replaces the card of the first.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"

struct TCardOwner {
    int IdNr = -1;             // of the runner; -1 when it is nobody's
    bool IsMoved = false;      // he isn't the first in his team who has this chip
    bool IsSecondCard = false; // he has carried it beside the one that is stored for him
};

// An entered runner; the reserve class doesn't count. The tables stand anywhere afterwards.
TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool byDazetag);

// The runner of the reserve class who has this run stored, or the same card before it was cleared;
// -1 when there is none.
int FindReserveHolder(TCardTables& db, const TChipSatz& card);

// All its punches are of former days: somebody has held his card to the reader before he cleared
// it. On the race's day it is nobody's.
bool IsOfFormerDays(const TQVWKDaten& wk, const TChipSatz& card);

TTeilnStListe RunnersOfTeam(TCardTables& db, int team); // in the order of the legs
