// Decides which runner counts for the team on a leg with extra runners (Strecken.h). A valid run
// comes first, then a finish with a result code, then a runner who may still run, and last a runner
// who is out without a finish. Between equals the earlier finish decides. The next leg starts at
// the finish of the runner who counts.
#pragma once

#include "data/rules/times/LegResult.h"

struct TPersonKey;

// Returns whether finish `a` with its result code is better than `b`.
bool IsBetterResult(const TWKZeit& a, const TWKZeit& b);

enum class TXtraStatus { NoXtra, Counts, DoesNotCount };

// Call this after a runner's result has changed. If another runner of the leg is better now, that
// one counts for the team from now on. The tables must be on the runner and the team. They are on
// the same runner afterwards, who may have another record by then. katDB moves to the team's class.
// Returns whether the runner counts, or NoXtra for the leg's own runner. If it throws, nothing has
// changed.
TXtraStatus PromoteBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                              TDataSet& katDB);

// Calls WriteRunnerResult() and PromoteBestRunner(), for callers that store nothing but a result.
// Call it within a transaction over Teiln, TeilnSt and Chip.
//
// If the runner won't count any more with the new result, the better runner is promoted before the
// result is stored. So the team never gets that result, and the later legs aren't affected by it
// while another runner may still hand over.
TXtraStatus StoreResultAndPromoteBest(TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                                      TKarteiTable& chipDB, TDataSet& katDB,
                                      const TLegResult& result);

// Finds a runner again after another runner may have been promoted. teilnStDB must be on the
// runner's former record, and moves to the present one. If the runner has two records, it moves to
// the one that counts. Returns false if no record has the key `laeufer`, because name or card
// number were corrected.
bool LocateRunnerAgain(const TPersonKey& laeufer, TKarteiTable& teilnStDB);
// Finds a runner again for a list that remembers the runner's record `idNr`, after another runner
// may have been promoted. Returns the runner's present IdNr, or `idNr` if the runner isn't found.
// Returns -1 if the record was deleted.
int LocateRunnerAgain(const TPersonKey& laeufer, int idNr, TKarteiTable& teilnStDB);
