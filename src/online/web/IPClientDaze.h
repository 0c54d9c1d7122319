// The "Daze Online Service" returns the incidents (such as punches) of a unit as JSON. Each unit
// has its own request, but all ask for incidents since TWebCfg::Start. So an answer may repeat
// earlier incidents, which are ignored.
//
// An empty answer means that the unit has nothing new.
#pragma once

#include "online/web/WebService.h"

extern const TWebService DazeService;

// Call it after the requests for all units. Moves cfg.Start to the earliest of the units' newest
// incidents, but not past incidents that may be missing: those of a failed request, and those that
// arrived after their unit's answer.
void DazeAdvanceStart(TWebCfg& cfg);
