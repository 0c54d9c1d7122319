// Chip numbers of runners: where one that was read goes, and who has one.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <QSet>

struct TChipField {
    const char* Field = nullptr; // of the runner; null when both of his numbers are taken
    bool HasAllChips = false;    // he then has all that he needs
};
// Of the active runner. Who has only one chip gets it replaced.
TChipField FindChipField(const TDataSet& teilnStDB, bool twoChips);

// The teams with a runner who has the chip, or none for Null; whatever the dataset shows.
QSet<int> TeamsWithChip(const TKarteiTable& teilnStDB, const QVariant& chipNr);
// Nobody has the active runner's chip on another leg, or in another team.
bool IsOnlyChipHolder(const TKarteiTable& teilnStDB);
