// Imports the addresses of clubs and runners. In a line, each address has ten fields.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// Stores the address that begins at the field `firstField`, unless it is empty. `link` is the field
// with the address number of its owner, a club or runner. If the address can't be stored, the owner
// is still imported.
void ImportAdresse(const TImportLine& line, int firstField, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);

// Stores the three addresses of clubDB's current club. In files of this program, each address has a
// fixed position. In others, finds an address by the person's name, and never replaces another
// person's.
void ImportClubAdressen(const TImportLine& line, int firstField, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts, IImportProtokoll& protokoll);

QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);
