// Clubs that a competition takes over from the archive.
#pragma once

#include "tables/engine/KarteiTable.h"

// Clubs that an archive doesn't know get numbers above those of the archive.
constexpr int FirstClubNrBeyondArchiv = 90001;

// Copies the club that the archive's table stands on, with its addresses; clubDB stands on the new
// one then. Where the club keeps its number, so do those of its addresses whose number is free.
// Raises EError "Verein kann nicht eingefuegt werden" with its name when nothing was
// copied.
void InsertClubFromArchiv(bool useArchivClubNr, TKarteiTable& clubDB, TKarteiTable& adressDB,
                          TDataSet& archivClubDB, TDataSet& archivAdressDB);
