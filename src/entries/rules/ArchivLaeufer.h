// Copies runners from the archive to the entries. chipSystem is that of the competition.
#pragma once

#include "data/competition/ChipSystem.h"
#include "tables/engine/KarteiTable.h"

// Copies the archive's current runner, except his address, into the runner being edited. With
// rentsIfWithoutChip, a runner without a card rents one. Keeps a card that was rented for the
// edited runner's place or read here.
void CopyArchivLaeufer(const TDataSet& arTeilnDB, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                       TChipSystem chipSystem, bool rentsIfWithoutChip);

// Returns whether the card belongs to the archive's rented ones. Ignores the dataset's filter and
// keeps its current record.
bool IsMietChipInArchiv(const TKarteiTable& arTeilnDB, int chipNr, TChipSystem chipSystem);
