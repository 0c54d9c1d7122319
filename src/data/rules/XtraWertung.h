// Which runner of a leg with extra runners counts for the team (Strecken.h): a valid run before one
// with a result code, then somebody who may still run, and last who is out without a finish.
// Between equals it is the earlier finish. The next leg starts at that of the one who counts.
#pragma once

#include "data/rules/times/LegResult.h"

struct TPersonKey;

// Finishes with their result codes.
bool IsBetterResult(const TWKZeit& a, const TWKZeit& b);

enum class TXtraStatus { NoXtra, Counts, DoesNotCount };

// After the result of a runner has changed: whoever is the best of his leg now takes it over. The
// tables stand on the runner and his team, and do so afterwards: he may be in another record by
// then. katDB goes to the team's class. Returns how he stands himself, and NoXtra for the leg's
// own runner. When it raises, nothing has changed.
TXtraStatus PromoteBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                              TDataSet& katDB);

// WriteRunnerResult and PromoteBestRunner for those who store nothing but a result, with all that
// the two say. It is for a transaction over Teiln, TeilnSt and Chip.
//
// Who doesn't count any more gives way before he gets his result. So the team never has it, and
// what is entered about him says nothing about those behind him while a mate may hand over.
TXtraStatus StoreResultAndPromoteBest(TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                                      TKarteiTable& chipDB, TDataSet& katDB,
                                      const TLegResult& result);

// For who was chosen before somebody else came to count: teilnStDB stands on the record that was
// his, and goes to the one of the leg that is his now, or of his two to the one that counts. False
// when none is: his name or number was corrected.
bool LocateRunnerAgain(const TPersonKey& laeufer, TKarteiTable& teilnStDB);
// The same for a list that had him with that IdNr. Returns the one that he has now, else the former
// one, and -1 when that is gone.
int LocateRunnerAgain(const TPersonKey& laeufer, int idNr, TKarteiTable& teilnStDB);
