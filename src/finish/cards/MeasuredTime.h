// Connects read cards with measured finish times.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/timing/log/LogRow.h"

// Returns the row of the finish log that has given the current runner this finish.
std::optional<TLogRow> FindMeasuredTime(const TCardTables& db, int ziel);

// If the runner has no finish time yet, assigns the measured time that probably belongs to the
// finish punch on his card (PunchMatcher.h). If radio punches count as finishes, assigns the card's
// radio punch instead.
void AssignMeasuredTime(TCardTables& db, const TStoredCard& card);
