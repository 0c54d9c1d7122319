// Extra runners of a leg, the order of a team's runners, and teams that become vacant places.
//
// Each change has two steps, since nothing can be asked while the tables are locked. First the
// check, on a table that shows the runners of one team and stands on the runner in question; it may
// refuse. Then the change, within a transaction of the TStaffelTables. It does nothing when another
// PC has deleted the runner meanwhile.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/rules/names/VakantClub.h"
#include "framework/work/EingabeCheck.h"

constexpr int MaxXtraPerLeg = 9;   // extra runners of one leg
constexpr int MaxXtraPerTeam = 10; // of a team

// --- Extra runners: teilnStDB stands on one of the leg ---

// The LNr that the next extra runner of the leg gets.
int UnusedXtraLNrOrReject(IEingabeCheck& check, TDataSet& teilnStDB);
// With the map that all of the runner's leg have. Where theirs differ MoveToPlaceWithMap finds one.
void AddXtra(TStaffelTables& staffeln, int runner, int lNr);
// For whoever was entered where nobody had been: when his place has no map, he changes it for a
// free one of his leg that has. Returns what to tell about it; empty when nothing has changed and
// nothing is missing. The table shows only his team afterwards. isLegRun: the leg has a result.
QString MoveToPlaceWithMap(TTableCursor& runners, int runner, bool isLegRun);

// True when the user agrees that he goes, with his read card if there is one.
bool ConfirmDeleteXtra(IEingabeCheck& check, const TDataSet& teilnStDB, const TKarteiTable& chipDB);
// Those behind him move up, with all they have. The first place of the leg stays, if only empty.
void DeleteXtra(TStaffelTables& staffeln, int runner);

// --- Order ---

// He and the runner of leg lNr change places. Courses and read cards stay with the leg, and so do
// the chips as soon as one of the two has run: false then. Who has only tried his card takes it
// along.
bool SwapLaeufer(TStaffelTables& staffeln, int runner, int lNr);

// --- Vacant places ---

// Nobody of the team has run yet. katDB goes to its class.
void CheckCanBecomeVakant(IEingabeCheck& check, const TDataSet& teilnDB, TDataSet& katDB);
// Keeps number and name of the team that staffeln.Teiln stands on, and the combinations, since the
// maps of the place are printed, but no start of its runners. katDB stands on its class.
void SetVakant(TStaffelTables& staffeln, TDataSet& katDB);
