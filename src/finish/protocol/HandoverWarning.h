// The warning about an impossible start, for the finish logs.
#pragma once

#include "data/race/RaceLegs.h"

// Returns a translated warning about the runner of leg lNr, who finished at `ziel`: if the previous
// runner has no finish or a later one, or if the chasing start isn't calculated. Returns an empty
// text if the team has already dropped out or this runner didn't start. `ziel` may be Zeit::Keine,
// and lNr that of an extra runner.
QString HandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
