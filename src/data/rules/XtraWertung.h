// Decides which runner counts for the team on a leg with extra runners (Strecken.h): first a valid
// run, then a finish with a result code, then a runner who may still run, then one who is out
// without a finish. Between equals the earlier finish decides. The next leg starts at this runner's
// finish.
#pragma once

#include "data/rules/times/LegResult.h"

struct TPersonKey;

bool IsBetterResult(const TWKZeit& a, const TWKZeit& b);

enum class TXtraStatus { NoXtra, Counts, DoesNotCount };

// Lets the best runner of the leg count for the team. Call this after a runner's result has
// changed. This runner and his team must be the current records. If he gets another record,
// teilnStDB moves to it. katDB moves to the team's class. Returns NoXtra if he isn't an extra
// runner, otherwise whether he counts for the team now. If the function throws, nothing has
// changed.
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
bool LocateRunnerAgain(const TPersonKey& laeufer, TKarteiTable& teilnStDB);
// Moves teilnStDB to the runner `laeufer`, who had `idNr` before PromoteBestRunner(), and returns
// his present IdNr. If the record `idNr` was deleted, returns -1.
int LocateRunnerByFormerIdNr(const TPersonKey& laeufer, int idNr, TKarteiTable& teilnStDB);
