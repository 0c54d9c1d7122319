// Two runners of whom each has run what the other one is entered for.
#pragma once

#include "finish/cards/CardCorrections.h"

// The card was checked and lacks controls; the tables stand on its runner, and stay there. Teams
// that got each other's maps come first: some mate mostly has the same combination as the other
// team.
TMapOwner FindMapOwner(TCardTables& db, const TChipSatz& card);

// The mate with whom he has changed legs: whoever is entered for the later one was back before the
// other, and before he was sent off. Both have read their cards.
std::optional<TSeenCard> FindChangedLegs(TCardTables& db, TSeenCard runner);
