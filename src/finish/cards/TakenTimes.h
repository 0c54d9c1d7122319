// What the finish log has of somebody: it keeps a time that his result has lost, by "N Ang" or
// since another finish counted.
#pragma once

#include "finish/cards/CardTables.h"

// Of the runner whom the tables stand on, as they were stored for him.
std::vector<int> TakenTimes(const TCardTables& db);
std::optional<int> LastTakenTime(const TCardTables& db); // the newest
