// Extra runners of a leg, the order of a team's runners, and teams that become vacant places.
//
// Before each change, call its check, which may ask the user. Then call the change in a transaction
// of TStaffelTables. If another PC has deleted the runner, the change does nothing.
#pragma once

#include "data/rules/StaffelTables.h"
#include "data/rules/names/VakantClub.h"
#include "framework/work/EingabeCheck.h"

constexpr int MaxXtraPerLeg = 9;
constexpr int MaxXtraPerTeam = 10;

// --- Extra runners. teilnStDB's current record is a runner of the leg ---

// Returns the LNr for another extra runner on the current runner's leg. Rejects more than the
// maximum. teilnStDB must show only one team.
int UnusedXtraLNrOrReject(IEingabeCheck& check, TDataSet& teilnStDB);
// Adds an extra runner with the forking of the leg's other runners. If their forkings differ, he
// gets one later, by MoveToPlaceWithMapIfNeeded().
void AddXtraToTeamOf(TStaffelTables& staffeln, int mateIdNr, int lNr);
// Call this after a name was entered in an empty place of a team. If no map was printed for this
// place, moves the runner to an empty place of the leg that has a map. Returns a message for the
// user, if any. Set hasLegResult if the team has a result on the leg. Leaves `runners` filtered by
// the team.
QString MoveToPlaceWithMapIfNeeded(TTableCursor& runners, int runner, bool hasLegResult);

bool ConfirmDeleteXtra(IEingabeCheck& check, const TDataSet& teilnStDB, const TKarteiTable& chipDB);
// Deletes the extra runner, and moves up the leg's next ones. If he was the only one, an empty
// place stays.
void DeleteXtra(TStaffelTables& staffeln, int runner);

// --- Order ---

enum class TSwapped { Names, NamesAndChips };
// Exchanges the runner with the runner on leg lNr, but not their courses. Also exchanges their
// cards if neither has run yet.
TSwapped SwapLaeuferAndUnusedChips(TStaffelTables& staffeln, int runner, int lNr);

// --- Vacant places ---

// Rejects a team with a result. Makes the team's class katDB's current record.
void CheckCanBecomeVakant(IEingabeCheck& check, const TDataSet& teilnDB, TDataSet& katDB);
// Converts staffeln.Teiln's current team to a vacant place. Deletes the runners and their start
// times. Number, name and forkings stay, since the maps are printed. The team's class must be
// katDB's current record.
void ConvertTeamToVakantPlace(TStaffelTables& staffeln, TDataSet& katDB);
