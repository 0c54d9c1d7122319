// Another zero time. All stored times count from it. Planned ones (starts of classes, mass starts,
// restarts) keep their distance from it, as the plan does; taken ones (finishes, handovers, radio
// punches, the finish log) keep their time of day, as those of read cards do by themselves. Nothing
// moves when a repair has lost the settings, and somebody enters them again.
#pragma once

#include "data/competition/QVWKDaten.h"

// Stores the settings of that context (WriteWKCfg), and with another zero time than the former one
// the times that it moves. It all happens, or nothing; then the former zero time counts again.
void StoreNullzeitAndShiftTimes(TQVWKDaten& wk, int formerNullzeit, int context);
