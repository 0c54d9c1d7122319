// The warning about a runner's impossible start, for the logs of the finish.
#pragma once

#include "data/race/RaceLegs.h"

// Returns a translated warning if the runner can't have started properly: the previous runner has
// no finish or one after `ziel`, or the chasing start isn't calculated. Returns an empty text if
// the team has already dropped out, or if the runner didn't start. `ziel` may be Zeit::Keine. lNr
// may be that of an extra runner.
QString HandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
