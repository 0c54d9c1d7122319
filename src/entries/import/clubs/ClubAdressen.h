// Imports the addresses of clubs and runners. In a line, each address has ten fields.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// Stores the address that begins at the field `first`, unless all its fields are empty. `link` is
// the field with the address number in the record of its owner, a club or runner. If the address
// can't be stored, the owner is imported nevertheless.
void ImportAdresse(const TImportLine& line, int first, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);

// Stores the three addresses of clubDB's current club. In the program's own files each address has
// a fixed position. In other files a contact person is found by name, and never replaces another
// person.
void ImportClubAdressen(const TImportLine& line, int first, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts, IImportProtokoll& protokoll);

// Return the numbers of the addresses of all clubs, or of all runners.
QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);
