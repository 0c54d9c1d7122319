// Decides which runner counts for the team on a leg with extra runners (Strecken.h): first a valid
// run, then a finish with a result code, then a runner who may still run, then one who is out
// without a finish. Between equals the earlier finish decides. The next leg starts at this runner's
// finish.
#pragma once

#include "data/rules/times/LegResult.h"

struct TPersonKey;

bool IsBetterResult(const TWKZeit& a, const TWKZeit& b);

enum class TXtraStatus { NoXtra, Counts, DoesNotCount };

// Call this after the result of the current runner and team has changed. Lets the best runner of
// the leg count for the team: he gets the leg's regular record. teilnStDB stays on the same runner,
// katDB moves to the team's class. Returns NoXtra if the current runner isn't an extra runner,
// otherwise whether he counts for the team now. If the function throws, nothing has changed.
TXtraStatus PromoteBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                              TDataSet& katDB);

// Stores a result, and lets the best runner of the leg count for the team. Call it within a
// transaction over Teiln, TeilnSt and Chip.
//
// The team's record gets only the best result of the leg. So a runner who gives up doesn't affect
// the later legs while another runner may still hand over.
TXtraStatus StoreResultAndPromoteBest(TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                                      TKarteiTable& chipDB, TDataSet& katDB,
                                      const TLegResult& result);

// Moves teilnStDB to the record that the runner has after PromoteBestRunner(). If he has two, moves
// to the one that counts for the team. Returns false if no runner of the leg has this name and card
// number.
bool LocateRunnerInSameLeg(const TPersonKey& laeufer, TKarteiTable& teilnStDB);
// Finds the runner who had the IdNr `formerIdNr` before PromoteBestRunner(). Moves teilnStDB to
// him, and returns his present IdNr. Returns -1 if he was deleted.
int LocateRunnerAndGetCurrentIdNr(const TPersonKey& laeufer, int formerIdNr,
                                  TKarteiTable& teilnStDB);
