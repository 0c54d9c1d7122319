// The warning about an impossible start, for the finish logs.
#pragma once

#include "data/race/RaceLegs.h"

// Returns a translated warning if the start of the runner with this lNr is missing or wrong,
// otherwise an empty text. `ziel` is this runner's finish, or Zeit::Keine. Warns in these cases:
// - The previous runner has no finish, although the team hasn't dropped out.
// - The previous runner finished after `ziel`.
// - The runner's chasing start isn't calculated yet.
//
// Doesn't warn if the runner didn't start.
QString StartAtHandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
