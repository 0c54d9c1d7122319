// Another zero time. All stored times count from it. Planned ones (starts of classes, mass starts,
// restarts) keep their distance from it, as the plan does; taken ones (finishes, handovers, radio
// punches, the finish log) keep their time of day, as those of read cards do by themselves.
#pragma once

#include "data/competition/QVWKDaten.h"

// After the zero time was changed, by whoever has changed it. It all happens, or nothing.
void KeepTakenTimes(const TQVWKDaten& wk, int formerNullzeit);
