// The addresses of clubs and runners in the lines of imports: ten fields each.
#pragma once

#include "imports/ImportLine.h"
#include "tables/engine/KarteiTable.h"

constexpr int AdressFieldCount = 10;
constexpr int AdressenPerClub = 3;

// Stores what the line states of the address that begins at that field, unless it is all empty.
// link is the field with its number in the record of its owner, who stays stored when the address
// fails.
void ImportAdresse(const TImportLine& line, int first, TField& link, TKarteiTable& adressDB,
                   TImportCounts& counts, IImportProtokoll& protokoll);

// The same for the three addresses of the club that clubDB stands on. In the program's own files
// each has its place. Other files list whom they know: a contact person is found by his name, and
// nobody takes the place of another.
void ImportClubAdressen(const TImportLine& line, int first, TDataSet& clubDB,
                        TKarteiTable& adressDB, TImportCounts& counts, IImportProtokoll& protokoll);

// The numbers of the addresses that all clubs or all runners have.
QVariantList ClubAdressIdNrs(TDataSet& clubDB);
QVariantList RunnerAdressIdNrs(TDataSet& teilnStDB);
