// Times that were taken, beside the cards.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/timing/log/LogRow.h"

// The row whose time that finish is, of the runner whom the tables stand on.
std::optional<TLogRow> FindMeasuredTime(const TCardTables& db, int ziel);

// Whom the beam or the timing has missed gets a time from the finish punch on his card, which was
// just read or given to him. It is a guess, as in the timing (PunchMatcher.h). Where the radio
// control's punch counts, he gets the one that came before he was entered with that card.
void AssignTimeFromCard(TCardTables& db, const TStoredCard& card);
