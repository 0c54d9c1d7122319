// A relay's teams, runners, classes and courses as IOF XML 3.0; see QVExportXML.h for the kinds of
// lists. What isn't there gives an empty text.
//
// In results some lines are only placeholders. The report windows replace them, with the line break
// at their end, by what they know of the race (results/export/XMLResults.h):
//     <OverallResult3>$$$$$</OverallResult3>   the team after leg 3
//     <LegPosition3>$$$$$</LegPosition3>       the place on leg 3
//     <SplitTime %%%% /SplitTime><17>          the split times of the runner with the IdNr 17
#pragma once

#include "data/export/QVExportXML.h"

// As exact as the list, but at least to the second: a finish has to fit the time that was run.
TWKZeitFormat XMLZeitFormat(TWKZeitFormat format);

QString LoadExportXMLV3Teiln(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                             const TQVExportDBs& dbs);
// The result of one runner, as a team that has only him.
QString LoadExportXMLV3TeilnSt(const TQVWKDaten& wk, int idNr, TWKZeitFormat format,
                               const TQVExportDBs& dbs);

// A class with its legs and fees.
QString LoadExportXMLV3KatExt(const TQVWKDaten& wk, const QVariant& katNr, TDataSet& katDB);
// A course in the place of a class, for lists by course.
QString LoadExportXMLV3BahnAsKat(int bahnNr, TDataSet& bahnenDB);
