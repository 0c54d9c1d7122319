// Puts results in the place of the placeholder lines in a team's piece of IOF XML: see
// QVExportXML.h and QVExportXMLV3.h. A line for which there is no value goes.
#pragma once

#include "results/rules/ErgWert.h"

// --- 3.0 ---

// The format is that of the list. evenIfEmpty: being out of competition is told without a time too.
void FillOverallResult(QString& xml, int leg, const TErgWert& gesamt, TWKZeitFormat format,
                       bool evenIfEmpty = false);
void FillLegPosition(QString& xml, int leg, int platz);
// The lines are those of TChipSatz::LoadExportXMLV3.
void FillSplitTimes(QString& xml, int teilnStIdNr, const QString& lines);

// --- 2.0.3. It ends the team too ---

void FillResultPosition(QString& xml, int platz);
