// The warning in the logs of the finish that a runner's start can't be right.
#pragma once

#include "data/race/RaceLegs.h"

// Returns a translated warning if the previous runner has no finish or a later one, or if the
// chasing start isn't calculated. Returns an empty text if the team is already out or the runner
// never came. `ziel` may be Zeit::Keine, and lNr that of an extra runner.
QString HandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
