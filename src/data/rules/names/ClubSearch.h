// Finds clubs by name, and numbers for new clubs.
#pragma once

#include "tables/engine/KarteiTable.h"

// Moves to the club with this name, however it is divided: "OLG Altdorf" finds the place Altdorf
// with the abbreviation OLG. Returns false if there is no such club.
bool LocateClubByOrtAbk(const QString& ort, const QString& abk, TDataSet& clubDB);

// Returns false if another club in the field's table has this name, or if the name is empty.
bool IsClubFieldUnique(const TField& field, const QString& ort, const QString& abk);
// Returns false if the name is empty or another club has it. If mustBeAbsent is true, clubDB's
// current club mustn't have it either.
bool IsClubUnique(TKarteiTable& clubDB, const QString& ort, const QString& abk, bool mustBeAbsent);

int GetNextClubNr(TKarteiTable& clubDB); // the next number for an ordinary club
