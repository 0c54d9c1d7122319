// Teams that hold read cards and never appear in results. Both kinds are in the reserve class.
//
// A reserve team holds a card that no entered runner takes. An additional-chip team bears the start
// number of another team and holds the second cards of its runners.
#pragma once

#include "tables/engine/KarteiTable.h"

// Make the reserve class and the club of additional chips when they are missing.
void CheckReserveKat(TKarteiTable& katDB);
void CheckBckClub(TKarteiTable& clubDB);

// Both tables stand on the new team and its runner afterwards.
void CreateReserveTeiln(TKarteiTable& teilnDB, TKarteiTable& teilnStDB);
bool IsReserveTeam(const TDataSet& teilnDB); // such a one, and no additional-chip team

// Finds or makes the additional-chip team of the team that teilnDB stands on, brings its runners
// into step, and returns its IdNr; -1 for a team without a start number. Both tables stay where
// they are.
int CheckMergeChipTeam(TKarteiTable& teilnDB, TKarteiTable& teilnStDB);
