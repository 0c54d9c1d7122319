// Finds the field for a runner's next card number, and the runners who have a given card.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <QSet>

struct TChipField {
    const char* Field = nullptr; // nullptr if both fields have a number
    bool HasAllChips = false;    // the runner needs no card after this one
};
// Returns the field for the current runner's next card. If he needs only one card, the new number
// replaces the former one.
TChipField FindFieldForNextChip(const TDataSet& teilnStDB, bool needsTwoChips);

// Returns the teams that have a runner with this card, or without a card if chipNr is Null. Ignores
// the dataset's filter.
QSet<int> TeamsWithChip(const TKarteiTable& teilnStDB, const QVariant& chipNr);
// Returns true if nobody has the current runner's card on another leg or in another team.
bool IsChipOnOneLegOnly(const TKarteiTable& currentRunner);
