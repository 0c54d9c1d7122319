// Copies runners from the archive to the entries. chipSystem is that of the competition.
#pragma once

#include "data/competition/ChipSystem.h"
#include "tables/engine/KarteiTable.h"

// Copies the archive's current runner, except his address, into the record being edited. The record
// keeps its card if this is rented or was already read. With rentsIfWithoutChip, a runner without a
// card rents one.
void CopyArchivLaeufer(const TDataSet& arTeilnDB, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                       TChipSystem chipSystem, bool rentsIfWithoutChip);

// Returns whether the card is a rented one in the archive. Ignores the dataset's filter and keeps
// its current record.
bool IsMietChipInArchiv(const TKarteiTable& arTeilnDB, int chipNr, TChipSystem chipSystem);
