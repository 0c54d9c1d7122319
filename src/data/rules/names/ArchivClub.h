// Copies clubs from the archive into a competition.
#pragma once

#include "tables/engine/KarteiTable.h"

// Clubs that aren't in the archive get numbers from this one on.
constexpr int FirstClubNrBeyondArchiv = 90001;

// Copies the current club of the archive's table with its addresses. clubDB is on the new club
// afterwards. With useArchivClubNr the club keeps its number, and its addresses keep theirs if
// unused. If it throws, nothing has changed.
void InsertClubFromArchiv(bool useArchivClubNr, TKarteiTable& clubDB, TKarteiTable& adressDB,
                          TDataSet& archivClubDB, TDataSet& archivAdressDB);
