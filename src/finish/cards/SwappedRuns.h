// Finds two runners of a team who have each run the leg of the other.
#pragma once

#include "finish/cards/CardCorrections.h"

// Returns the teammate with whom the runner has changed legs. Both have read their cards. The one
// who is entered for the later leg was back first, and before the start of that leg.
std::optional<TListedCard> FindSwapPartner(TCardTables& db, TListedCard runner);
