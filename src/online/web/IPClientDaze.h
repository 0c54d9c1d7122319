// The "Daze Online Service" returns the incidents (such as punches) of a unit as JSON. Each unit
// has its own request, but all ask for incidents since TWebCfg::Start. So an answer may repeat
// earlier incidents, which are ignored.
//
// An empty answer means that the unit has nothing new.
#pragma once

#include "online/web/WebService.h"

extern const TWebService DazeService;

// Moves cfg.Start forward to the time up to which the punches of all units have been received. Call
// it after the requests for all units.
void DazeAdvanceStart(TWebCfg& cfg);
