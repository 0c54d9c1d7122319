// Two runners of whom each has run what the other one is entered for.
#pragma once

#include "finish/cards/CardCorrections.h"

// The mate with whom he has changed legs: whoever is entered for the later one was back before the
// other, and before he was sent off. Both have read their cards.
std::optional<TListedCard> FindSwapPartner(TCardTables& db, TListedCard runner);
