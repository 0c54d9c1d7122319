// Finds the field into which a card that was read is entered, and the runners who have a card.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <QSet>

struct TChipField {
    const char* Field = nullptr; // field of the runner; nullptr if both his numbers are taken
    bool HasAllChips = false;    // he needs no further card then
};
// Returns the field for the current runner's card. If he needs only one card, the field may have a
// number already, which is replaced.
TChipField FindChipField(const TDataSet& teilnStDB, bool twoChips);

// Returns the teams that have a runner with this card number, or with no number if it is Null.
// Ignores the dataset's filter.
QSet<int> TeamsWithChip(const TKarteiTable& teilnStDB, const QVariant& chipNr);
// Returns true if nobody has the current runner's card on another leg or in another team.
bool IsOnlyChipHolder(const TKarteiTable& teilnStDB);
