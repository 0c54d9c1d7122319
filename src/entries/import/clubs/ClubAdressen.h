// Imports the addresses of clubs and runners. In a line, each address has ten fields.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// Stores the address that begins at the field `firstField`, unless it is empty. Stores its number
// in `link`, a field of a club or runner. If that fails, the club or runner is still imported.
void ImportAdresse(const TImportLine& line, int firstField, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);

// Stores the three addresses of clubDB's current club. From this program's files, each replaces the
// address at its position. From other files, it replaces the same person's address or gets a free
// position.
void ImportClubAdressen(const TImportLine& line, int firstField, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts, IImportProtokoll& protokoll);

QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);
