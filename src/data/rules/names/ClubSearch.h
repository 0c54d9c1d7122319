// Clubs by their name, and the numbers of new ones.
#pragma once

#include "tables/engine/KarteiTable.h"

// Goes to the club whose name people typed or imported, in whatever way it is divided into place
// and abbreviation: "OLG Altdorf" finds Altdorf with the abbreviation OLG. False when there is
// none.
bool LocateClubByOrtAbk(const QString& ort, const QString& abk, TDataSet& clubDB);

// No club but the one being edited has the name. Without any name: false.
bool IsClubFieldUnique(const TField& field, const QString& ort, const QString& abk);
// With mustBeAbsent no club at all may have it.
bool IsClubUnique(TKarteiTable& clubDB, const QString& ort, const QString& abk, bool mustBeAbsent);

int GetNextClubNr(TKarteiTable& clubDB); // of an ordinary club
