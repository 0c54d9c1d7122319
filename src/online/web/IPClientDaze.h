// The "Daze Online Service" returns the incidents of a unit as JSON. Each unit is asked separately,
// but all requests contain the same start time. So an answer may repeat earlier incidents, which
// are ignored.
//
// An empty answer means that the unit has nothing new.
#pragma once

#include "online/web/WebService.h"

extern const TWebService DazeService;

// Call it at the end of a cycle. Moves cfg.Start, from which the next cycle requests incidents
// (such as punches), to the earliest of the units' newest incidents. Stays before incidents that
// may be missing, after a failed request or because they arrived after their unit's last answer.
void DazeAdvanceStart(TWebCfg& cfg);
