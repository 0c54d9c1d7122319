// Runners of the archive in the entries. chipSystem is the competition's.
#pragma once

#include "data/competition/ChipSystem.h"
#include "tables/engine/KarteiTable.h"

// Puts the archive's active runner into the leg runner who is being edited, but for the address.
// With setGemietet he rents a chip when he has none. One that was rented for his place or read
// there stays: the archive can't know of it.
void CopyArchivLaeufer(const TDataSet& arTeilnDB, TDataSet& teilnStDB, const TKarteiTable& chipDB,
                       TChipSystem chipSystem, bool setGemietet);

// Whatever the dataset shows; it stays where it is.
bool IsMietChip(const TKarteiTable& arTeilnDB, int chipNr, TChipSystem chipSystem);
