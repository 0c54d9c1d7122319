// Merges two classes.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/rules/Meldungen.h"

// Moves all teams of a class to katDB's current class, and adjusts their runners to its legs.
// Returns the number of moved teams, which keep their fees, bib numbers and clubs.
int MoveAndAdjustTeamsToKat(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB);
// Returns the names that several teams of the same club have, such as "OLG Altdorf 1".
QStringList DuplicateTeamNames(const TMldStaffeln& staffeln);
