// What the logs of the finish say about a leg whose start can't be right.
#pragma once

#include "data/race/RaceLegs.h"

// The runner before has no finish or a later one, or the restart isn't calculated; translated, and
// empty when all is well. ziel may be none, and lNr that of an extra runner. Nobody waits for the
// handover of a team that is out, nor does a runner who never came.
QString HandoverWarning(const TRaceLegs& legs, int lNr, int ziel);
