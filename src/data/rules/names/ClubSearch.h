// Finds clubs by name, and finds numbers for new clubs.
#pragma once

#include "tables/engine/KarteiTable.h"

// Moves to the club with this name. The name may be divided into place and abbreviation in any way:
// "OLG Altdorf" finds Altdorf with the abbreviation OLG. Returns false if there is no such club.
bool LocateClubByOrtAbk(const QString& ort, const QString& abk, TDataSet& clubDB);

// Returns whether no club but the one being edited has the name. Returns false if the name is
// empty.
bool IsClubFieldUnique(const TField& field, const QString& ort, const QString& abk);
// Returns whether no club but the one being edited has the name. With mustBeAbsent not even that
// one may have it. Returns false if the name is empty.
bool IsClubUnique(TKarteiTable& clubDB, const QString& ort, const QString& abk, bool mustBeAbsent);

int GetNextClubNr(TKarteiTable& clubDB); // the next number for an ordinary club
