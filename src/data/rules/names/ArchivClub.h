// Copies clubs from the archive into a competition.
#pragma once

#include "tables/engine/KarteiTable.h"

// The lowest number for clubs that aren't in the archive.
constexpr int FirstClubNrBeyondArchiv = 90001;

// Copies the current club of the archive, with its addresses, into the competition. clubDB moves to
// the new club. With useArchivClubNr, the club keeps the number that it has in the archive, and so
// do its addresses if their numbers are unused. If it throws, nothing has changed.
void InsertClubFromArchiv(bool useArchivClubNr, TKarteiTable& clubDB, TKarteiTable& adressDB,
                          TDataSet& archivClubDB, TDataSet& archivAdressDB);
