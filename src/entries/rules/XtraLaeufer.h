// Extra runners of a leg, the order of a team's runners, and teams that become vacant places.
//
// Before each change, call its check, which may ask the user. The check's table must show one
// team's runners, with the runner to change as the current record. The change then runs in a
// transaction of TStaffelTables, and does nothing if another PC has deleted the runner.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/rules/names/VakantClub.h"
#include "framework/work/EingabeCheck.h"

constexpr int MaxXtraPerLeg = 9;
constexpr int MaxXtraPerTeam = 10;

// --- Extra runners. teilnStDB's current record is a runner of the leg ---

// Returns the LNr for the next extra runner of the leg.
int UnusedXtraLNrOrReject(IEingabeCheck& check, TDataSet& teilnStDB);
// Adds an extra runner with the forking of the leg's other runners. If their forkings differ, he
// gets none, and MoveToPlaceWithMapIfNeeded() finds one later.
void AddXtraToTeamOf(TStaffelTables& staffeln, int mateIdNr, int lNr);
// Call it after a name was entered in a free place. If the place has no map, moves the runner to a
// free place of his leg that has one. Returns a message for the user, if any. Afterwards `runners`
// shows only his team. Set hasLegResult if the leg has a result.
QString MoveToPlaceWithMapIfNeeded(TTableCursor& runners, int runner, bool hasLegResult);

// Returns whether the user agrees to delete the runner and the card that was read for him, if any.
bool ConfirmDeleteXtra(IEingabeCheck& check, const TDataSet& teilnStDB, const TKarteiTable& chipDB);
// Deletes the extra runner. Those behind him move up. If the leg has no other extra runner, an
// empty place stays.
void DeleteXtra(TStaffelTables& staffeln, int runner);

// --- Order ---

// Exchanges the runner and the one on leg lNr. Courses and read cards stay with the leg, but a
// trial reading moves with its runner. If one of them has run already, the card numbers stay too,
// and the function returns false.
bool SwapLaeuferAndUnusedChips(TStaffelTables& staffeln, int runner, int lNr);

// --- Vacant places ---

// Rejects a team that has a result. Makes its class katDB's current record.
void CheckCanBecomeVakant(IEingabeCheck& check, const TDataSet& teilnDB, TDataSet& katDB);
// Makes staffeln.Teiln's current team a vacant place. Its class must be katDB's current record.
// Number, name and forkings stay, since the maps are printed, but the runners' starts are deleted.
void ConvertTeamToVakantPlace(TStaffelTables& staffeln, TDataSet& katDB);
