// Changes the zero time, from which all stored times count. Planned times (starts of classes, mass
// starts, restarts) keep their distance from it. Taken times (finishes, handovers, radio punches,
// the finish log) keep their time of day, so their stored values change. If the settings were lost
// in a repair and are entered again, no stored time changes.
#pragma once

#include "data/competition/QVWKDaten.h"

// Stores the settings that the window with the number `windowCode` shows. If the zero time isn't
// `formerNullzeit` any more, adjusts all stored times to it. If it throws, nothing is stored, and
// `wk` has the former zero time again.
void StoreWKCfgAndShiftTimes(TQVWKDaten& wk, int formerNullzeit, int windowCode);
