// Read cards are checked again with the start that their leg has now: what was punched before it is
// of another run (CardRun.h). So it doesn't matter in which order a team's cards are read. The same
// goes for the controls of a team that gets another class or other combinations.
//
// What people have decided stays: a typed finish, and a result code that doesn't follow from the
// card.
#pragma once

#include "data/rules/LegResult.h"
#include "finish/cards/CardTables.h"

// All who have run the leg, within the caller's transaction over teams and runners.
void RecheckLeg(TCardTables& db, int team, int lNr, const TFormerLeg& former);

void InstallCardRecheck(); // for the handovers of the open competition: see TLaterStarts
