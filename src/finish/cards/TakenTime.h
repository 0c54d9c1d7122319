// The finish log beside a card.
#pragma once

#include "finish/cards/CardTables.h"
#include "finish/timing/log/LogRow.h"

// The row whose time that finish is, of the runner whom the tables stand on.
std::optional<TLogRow> TakenTime(const TCardTables& db, int ziel);
