// Teams in the reserve class, which hold read cards and never appear in results.
//
// A reserve team holds a card that belongs to no entered runner. An additional-card team has the
// bib number of another team, and holds the second cards of its runners.
#pragma once

#include "tables/engine/KarteiTable.h"

// Create the reserve class, or the club whose teams hold additional cards, if it is missing.
void CheckReserveKat(TKarteiTable& katDB);
void CheckBckClub(TKarteiTable& clubDB);

// Creates a reserve team with one runner, and moves both tables to the new records.
void CreateReserveTeiln(TKarteiTable& teilnDB, TKarteiTable& teilnStDB);
bool IsReserveTeam(const TDataSet& teilnDB); // false for an additional-card team

// Creates or updates the team that holds the additional cards of teilnDB's current team. Returns
// its IdNr, or -1 if the current team has no bib number. The tables keep their current records.
int CheckMergeChipTeam(TKarteiTable& teilnDB, TKarteiTable& teilnStDB);
