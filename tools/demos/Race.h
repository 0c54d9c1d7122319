// Runs the race of AktWK(). Only the cards are made up: results, restarts and radio punches come
// from them by the program's own rules.
#pragma once

#include "DemoText.h"

void RunRace(const TDemoText& text);
