// Connects read cards with the times that were taken at the finish.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/timing/log/LogRow.h"

// Returns the row of the finish log that has given the current runner this finish.
std::optional<TLogRow> FindMeasuredTime(const TCardTables& db, int ziel);

// If the runner has no finish time yet, assigns a measured time that fits the finish punch on his
// card. The time is a guess, as in PunchMatcher.h. If the punches of a radio control count as
// finishes, assigns his radio punch instead: it may have arrived before he was entered with this
// card.
void AssignTimeFromCard(TCardTables& db, const TStoredCard& card);
