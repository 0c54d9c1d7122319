// Imports the addresses of clubs and runners. In a line, each address has ten fields.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// Stores the address that begins at the field `firstField`, unless it is empty. `link` is the field
// of a club or runner that holds the address's number. If the address can't be stored, the club or
// runner is still imported.
void ImportAdresse(const TImportLine& line, int firstField, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);

// Stores the three addresses of clubDB's current club. In files of this program, each address has a
// fixed position. An address from other files replaces the same person's address, or gets a free
// position.
void ImportClubAdressen(const TImportLine& line, int firstField, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts, IImportProtokoll& protokoll);

QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);
