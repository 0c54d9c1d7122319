// Extra runners of a leg, the order of a team's runners, and teams that become vacant places.
//
// Each change has two steps, since the user can't be asked while the tables are locked:
// - The check may reject the change. Its table shows the runners of one team, and its current
//   record is the runner in question.
// - The change runs within a transaction of TStaffelTables. It does nothing if another PC has
//   deleted the runner since.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/rules/names/VakantClub.h"
#include "framework/work/EingabeCheck.h"

constexpr int MaxXtraPerLeg = 9;   // extra runners of a leg
constexpr int MaxXtraPerTeam = 10; // extra runners of a team

// --- Extra runners. teilnStDB's current record is a runner of the leg ---

// Returns the LNr for the next extra runner of the leg.
int UnusedXtraLNrOrReject(IEingabeCheck& check, TDataSet& teilnStDB);
// Adds an extra runner with the forking that all runners of the leg have. If their forkings differ,
// he gets none, and MoveToPlaceWithMap() finds one later.
void AddXtra(TStaffelTables& staffeln, int runner, int lNr);
// Call it after a name was entered in a free place. If the place has no map, the runner moves to a
// free place of his leg that has one. Returns a message for the user. It is empty if nothing has
// changed and no map is missing. Afterwards `runners` shows only his team. isLegRun: the leg has a
// result already.
QString MoveToPlaceWithMap(TTableCursor& runners, int runner, bool isLegRun);

// Returns whether the user agrees to delete the runner and the card that was read for him, if any.
bool ConfirmDeleteXtra(IEingabeCheck& check, const TDataSet& teilnStDB, const TKarteiTable& chipDB);
// Deletes the runner. The extra runners behind him move up with all their data. If he was the only
// one, an empty place stays.
void DeleteXtra(TStaffelTables& staffeln, int runner);

// --- Order ---

// The runner and the one on leg lNr change places. Courses and read cards stay with the leg. If one
// of the two has run already, the card numbers stay there too, and the result is false. A card with
// only a trial reading moves with its runner.
bool SwapLaeufer(TStaffelTables& staffeln, int runner, int lNr);

// --- Vacant places ---

// Rejects a team that has a result. Makes its class katDB's current record.
void CheckCanBecomeVakant(IEingabeCheck& check, const TDataSet& teilnDB, TDataSet& katDB);
// Makes staffeln.Teiln's current team a vacant place. Its number, name and forkings stay, since the
// maps are printed for the place, but the starts of its runners are deleted. The team's class must
// be katDB's current record.
void SetVakant(TStaffelTables& staffeln, TDataSet& katDB);
