// The warning about a runner's impossible start, for the logs of the finish.
#pragma once

#include "data/race/RaceLegs.h"

// Returns a translated warning if the previous runner has no finish or one after `ziel`, or if the
// chasing start isn't calculated. Returns an empty text if the team has already dropped out, or if
// the runner didn't start. `ziel` may be Zeit::Keine, and lNr that of an extra runner.
QString HandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
