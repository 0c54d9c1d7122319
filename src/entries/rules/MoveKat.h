// Two classes become one.
#pragma once

#include "data/rules/StaffelTables.h"
#include "entries/rules/Meldungen.h"

// Moves the teams of one class into the one that katDB stands on, whose teams all get the runners
// that it asks for. Returns how many were moved; fees, start numbers and clubs stay.
int MoveTeamsToKat(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB);
// "OLG Altdorf 1", which a club has called several of them.
QStringList DuplicateTeamNames(const TMldStaffeln& staffeln);
