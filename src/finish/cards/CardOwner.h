// Finds the runner to whom a read card belongs. He is the first of these:
//
// - the runner for whom this run is already stored, or who has carried the card beside his own;
// - a runner whose stored run lacked something, and who has gone back for it;
// - a runner who is entered with the card and has no run yet. Runners whose class had started by
//   the last punch come first, and among them the one whose leg had started last;
// - a runner without a card number, on a later leg of the team that has the card.
//
// Otherwise the run goes to the reserve class. The card's number may be the runner's own, his
// additional one, or the second number of a Dazetag.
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

// Searches all classes except the reserve class. Changes the tables' current records.
TCardOwner FindCardOwner(TCardTables& db, const TChipSatz& card, bool isDazetag);

// Returns a runner in the reserve class whose stored card can be replaced by `card`, or -1 if there
// is none. The stored card has the same number, and either the same run or only punches of former
// days.
int FindReserveRunnerForCard(TCardTables& db, const TChipSatz& card);

// Returns whether somebody has run with the card, not only tried it out before the run. Locate the
// card's runner and call db.Check(card) first.
bool IsRealRun(TCardTables& db, const TChipSatz& card);
// Checks the card for this runner, and returns IsRealRun().
bool CanBeRunOf(TCardTables& db, int idNr, TChipSatz card);

// Returns whether all punches are of former days: the runner hasn't cleared the card yet.
bool HasOnlyOldPunches(const TQVWKDaten& wk, const TChipSatz& card);

TTeilnStListe RunnersOfTeam(TCardTables& db, int team); // in the order of the legs
// Returns the IdNr under which lists show the current runner. If he has two records, as regular and
// as extra runner, lists show the regular one.
int IdNrShownInLists(TCardTables& db);
