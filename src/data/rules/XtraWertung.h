// Decides which runner counts for the team on a leg with extra runners (Strecken.h): first a valid
// run, then a finish with a result code, then a runner who may still run, and last one who is out
// without a finish. Between equals the earlier finish decides. The next leg starts at this runner's
// finish.
#pragma once

#include "data/rules/times/LegResult.h"

struct TPersonKey;

// Returns whether finish `a` with its result code is better than `b`.
bool IsBetterResult(const TWKZeit& a, const TWKZeit& b);

enum class TXtraStatus { NoXtra, Counts, DoesNotCount };

// Call this after a runner's result has changed. Makes the best runner of the leg count for the
// team. Runner and team must be the current records, and stay so even if the runner gets another
// record. katDB moves to the team's class. Returns for an extra runner whether he counts now,
// otherwise NoXtra. If it throws, nothing has changed.
TXtraStatus PromoteBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                              TDataSet& katDB);

// Stores a result, and makes the best runner of the leg count for the team. Call it within a
// transaction over Teiln, TeilnSt and Chip.
//
// If another runner counts for the leg afterwards, the new result is never stored in the team. So a
// runner who gives up doesn't affect the later legs while another one may still hand over.
TXtraStatus StoreResultAndPromoteBest(TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                                      TKarteiTable& chipDB, TDataSet& katDB,
                                      const TLegResult& result);

// Finds a runner again after PromoteBestRunner(). Moves teilnStDB from the runner's former record
// to the present one, or to the one that counts if there are two. Returns false if the runner isn't
// found, because name or card number were corrected.
bool LocateRunnerAgain(const TPersonKey& laeufer, TKarteiTable& teilnStDB);
// PromoteBestRunner() may move runners to other records. Returns the present IdNr of the runner who
// had `idNr`, `idNr` itself if the runner isn't found, or -1 if the record was deleted.
int LocateRunnerByFormerIdNr(const TPersonKey& laeufer, int idNr, TKarteiTable& teilnStDB);
