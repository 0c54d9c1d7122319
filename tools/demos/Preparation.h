// Does all preparations of the organiser: settings, classes, courses, entries, bib numbers,
// forkings and radio controls.
#pragma once

#include "DemoText.h"
#include "data/competition/QVWKDaten.h"

constexpr int FinishCode = 21; // the finish station, which also sends punches

// Creates the competition and makes it AktWK().
void PrepareCompetition(const TDemoText& text, const QString& verz);

TDemoRow LegOf(const TDemoText& text, const QString& katKurz, int lNr); // row of "Legs"
