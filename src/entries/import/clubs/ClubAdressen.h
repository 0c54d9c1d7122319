// Imports the addresses of clubs and runners.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// Stores the address that begins at the line's field `firstField`, unless the address is empty.
// Stores its number in `link`, a field of the club or runner. Logs errors instead of throwing.
void ImportAdresse(const TImportLine& line, int firstField, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);

// Stores the line's three addresses for clubDB's current club. If this program has exported the
// file, an address replaces the stored one at the same position. Otherwise it replaces the same
// person's address, or gets a free position.
void ImportClubAdressen(const TImportLine& line, int firstField, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts, IImportProtokoll& protokoll);

QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);
