// Connects read cards with the times that were taken at the finish.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/timing/log/LogRow.h"

// Returns the row of the finish log that has given the current runner this finish.
std::optional<TLogRow> FindMeasuredTime(const TCardTables& db, int ziel);

// If no time was taken for the runner, assigns one by the finish punch on his card. Call it after
// the card was read or assigned to him. The time is a guess, as in the timing (PunchMatcher.h). If
// the punches of a radio control count as finishes, the runner gets the one that was sent before he
// was entered with this card.
void AssignTimeFromCard(TCardTables& db, const TStoredCard& card);
