// Merges two classes.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/rules/Meldungen.h"

// Moves all teams of a class to katDB's current class. Then adjusts the runners of all its teams to
// its legs. Returns how many teams were moved. Their fees, start numbers and clubs stay.
int MoveTeamsToKat(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB);
// Returns the names that a club has given to several of its teams, such as "OLG Altdorf 1".
QStringList DuplicateTeamNames(const TMldStaffeln& staffeln);
