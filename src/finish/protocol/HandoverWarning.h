// The warning about an impossible start, for the finish logs.
#pragma once

#include "data/race/RaceLegs.h"

// Returns a translated warning about the start of the runner with this lNr, or an empty text. Warns
// if the previous runner has no finish or finished after `ziel`, or if the chasing start isn't
// calculated. Doesn't warn if the team has already dropped out or the runner didn't start. `ziel`
// is the runner's finish or Zeit::Keine.
QString HandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
