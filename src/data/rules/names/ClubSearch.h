// Finds clubs by name, and numbers for new clubs.
#pragma once

#include "tables/engine/KarteiTable.h"

// Moves to the club with this name, however it is divided: "OLG Altdorf" finds the place Altdorf
// with the abbreviation OLG.
bool LocateClubByOrtAbk(const QString& ort, const QString& abk, TDataSet& clubDB);

// Returns false if the name is empty, or if a club other than the table's current club has it.
bool IsClubFieldUnique(const TField& field, const QString& ort, const QString& abk);
// Returns false if the name is empty, or if a club other than clubDB's current club has it. If
// mustBeAbsent is true, the current club mustn't have the name either.
bool IsClubUnique(TKarteiTable& clubDB, const QString& ort, const QString& abk, bool mustBeAbsent);

int GetNextClubNr(TKarteiTable& clubDB); // the next number for an ordinary club
