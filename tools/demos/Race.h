// Runs the race of AktWK(). Creates only the cards; the program's own rules compute results,
// restarts and radio punches from them.
#pragma once

#include "DemoText.h"

void RunRace(const TDemoText& text);
