// Finds the runner to whom a read card belongs. It is the first of these:
//
// - the runner for whom this run is already stored, whatever card he is entered with, or who has
//   carried the card beside his own;
// - a runner whose stored run lacked something, and who has gone back for it;
// - a runner who is entered with the card and has no run yet. Runners whose class had started by
//   then come first, and among them the one whose leg had started last;
// - a runner without a card number, on a later leg of the team that has the card.
//
// If there is none, the run goes to the reserve class, like that of an unknown card, and replaces
// no other run. The card's number may be the runner's own, his additional one, or the second number
// of a Dazetag.
#pragma once

#include "data/rules/Strecken.h"
#include "finish/cards/CardTables.h"

struct TCardOwner {
    int IdNr = -1;               // of the runner, or -1
    bool IsRunStored = false;    // the runner has this run already
    bool IsReusedInTeam = false; // a teammate on an earlier leg has the same card
    bool IsSecondCard = false;   // the runner has carried the card beside his stored one
    int OtherRunnerIdNr = -1;    // if IdNr is -1: a runner who has another run with this card
};

// Searches the entered runners, without the reserve class. Changes the current records of the
// tables.
TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool byDazetag);

// Returns the runner in the reserve class who has this run, or who has the same card with only old
// punches, read before it was cleared. Returns -1 if there is none.
int FindReserveHolder(TCardTables& db, const TChipSatz& card);

// Returns whether somebody has run with the card: it has punches and wasn't only tried out
// (ManualDecision.h). The card must be checked, and its runner the current record.
bool IsRealRun(TCardTables& db, const TChipSatz& card);
// Returns whether the card would be a real run if it belonged to this runner.
bool CanBeRunOf(TCardTables& db, int idNr, TChipSatz card);

// Returns whether all punches of the card are of former days. The runner has then read it before
// clearing it. On race day such a card belongs to nobody.
bool HasOnlyOldPunches(const TQVWKDaten& wk, const TChipSatz& card);

TTeilnStListe RunnersOfTeam(TCardTables& db, int team); // in the order of the legs
// Returns the IdNr under which lists show the current runner. An extra runner who counts for his
// team has two records, and lists show only that of the leg.
int PrimaryIdNr(TCardTables& db);
