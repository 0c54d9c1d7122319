// Whose card it is. In this order it is the runner who
//
// - has this very run stored, whatever number he is entered with, or has carried the card beside
//   his own;
// - has a run in which something was missing, and has gone back for it;
// - is entered with the card and has no run yet, first those whose class had started by then, and
//   among them whose leg had started last;
// - is on a later leg of the team that has the card, without a number.
//
// A run that is nobody's then goes to the reserve class, like an unknown card, and replaces none.
// The number may be the runner's own, his additional one, or the second number of a Dazetag.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"

struct TCardOwner {
    int IdNr = -1;             // of the runner; -1 when it is nobody's
    bool IsRunStored = false;  // it is stored for him already
    bool IsReusedInTeam = false; // he isn't the first in his team who has this chip
    bool IsSecondCard = false; // he has carried it beside the one that is stored for him
    int OtherRunnerIdNr = -1;  // when it is nobody's: who has another run of that card
};

// An entered runner; the reserve class doesn't count. The tables stand anywhere afterwards.
TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool byDazetag);

// The runner of the reserve class who has this run stored, or the same card before it was cleared;
// -1 when there is none.
int FindReserveHolder(TCardTables& db, const TChipSatz& card);

// Somebody has run with it: it has punches, and wasn't only tried (ManualDecision.h). The card is
// checked, and the tables stand on its runner.
bool IsRealRun(TCardTables& db, const TChipSatz& card);
bool CanBeRunOf(TCardTables& db, int idNr, TChipSatz card); // if it were that runner's

// All its punches are of former days: somebody has held his card to the reader before he cleared
// it. On the race's day it is nobody's.
bool HasOnlyOldPunches(const TQVWKDaten& wk, const TChipSatz& card);

TTeilnStListe RunnersOfTeam(TCardTables& db, int team); // in the order of the legs
// The record of the runner whom the tables stand on that is listed there: who counts for his team
// may stand in an extra runner's too.
int PrimaryIdNr(TCardTables& db);
