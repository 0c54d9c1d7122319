// Finds two runners of a team who have each run the leg of the other.
#pragma once

#include "finish/cards/CardCorrections.h"

// Returns the teammate with whom the runner has swapped legs, if both cards have been read.
std::optional<TListedCard> FindSwapPartner(TCardTables& db, TListedCard runner);
