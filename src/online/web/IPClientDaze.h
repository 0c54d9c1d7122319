// "Daze Online Service": the incidents of each unit as JSON, asked for unit by unit from a common
// start. As long as one unit holds that back, the service sends those of the others again; each is
// taken once.
//
// An empty text is an answer too: the unit has nothing new.
#pragma once

#include "online/web/WebService.h"

extern const TWebService DazeService;

// After all units of a cycle were asked: to the earliest of their newest incidents, but never past
// a unit whose answer wasn't read, nor past what a unit may have got since it was asked.
void DazeAdvanceStart(TWebCfg& cfg);
