// All that an organiser does before the race: settings, classes, courses, entries, start numbers,
// forkings and radio controls.
#pragma once

#include "DemoText.h"
#include "data/competition/QVWKDaten.h"

constexpr int FinishCode = 21; // of the finish station, which sends its punches too

// The new competition is AktWK() afterwards.
void PrepareCompetition(const TDemoText& text, const QString& verz);

TDemoRow LegOf(const TDemoText& text, const QString& katKurz, int lNr); // its row of "Legs"
